/** Twelve fields of colour, each with its number. */
export async function paint(width: number, height: number, hue = 0) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  const [w, h] = [width / 4, height / 3]
  context.font = `bold ${h / 2}px sans-serif`
  for (let n = 0; n < 12; n++) {
    // Four columns by three rows: at 1600 × 1200 each field is 400 pixels square, so n = 6 starts
    // at x = 800, y = 400 and is labelled 7.
    const [x, y] = [(n % 4) * w, Math.floor(n / 4) * h]
    context.fillStyle = `hsl(${hue + n * 30} 80% 50%)`
    context.fillRect(x, y, w, h)
    context.fillStyle = '#fff'
    context.fillText(String(n + 1), x + w / 4, y + h * 0.7)
  }
  return URL.createObjectURL(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 }))
}
