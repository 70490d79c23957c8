import { deflateSync } from 'node:zlib'

const table = Uint32Array.from({ length: 256 }, (_, n) => {
  let value = n
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value
})

function checksum(bytes: Buffer): number {
  let value = 0xffffffff
  for (const byte of bytes) value = table[(value ^ byte) & 255]! ^ (value >>> 8)
  return (value ^ 0xffffffff) >>> 0
}

function chunk(name: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), content])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  check.writeUInt32BE(checksum(named))
  return Buffer.concat([length, named, check])
}

/** Hills under a sky of that hue, as a PNG. */
export function drawPicture(width: number, height: number, hue: number): Buffer {
  const colour = (turn: number, light: number) => {
    const channel = (n: number) => {
      const k = (n + (hue + turn) / 30) % 12
      return Math.round(
        255 * (light - 0.35 * Math.max(-1, Math.min(k - 3, 9 - k, 1)) * Math.min(light, 1 - light) * 2),
      )
    }
    return [channel(0), channel(8), channel(4)]
  }
  const pixels = Buffer.alloc(height * (width * 3 + 1))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const far = 0.55 + 0.08 * Math.sin((x / width) * 7 + hue)
      const near = 0.75 + 0.1 * Math.sin((x / width) * 4 + hue * 2)
      const at = y / height
      const [r, g, b] = at > near ? colour(40, 0.3) : at > far ? colour(20, 0.45) : colour(0, 0.9 - at * 0.4)
      pixels.set([r!, g!, b!], y * (width * 3 + 1) + 1 + x * 3)
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8)
  const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
  return Buffer.concat([
    signature,
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
