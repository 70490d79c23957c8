/*
 * Runs the zip reader over whole fixture archives and over damaged ones. `readAll` lists an
 * archive and unpacks each entry, putting the message of a failure where the text would be, so one
 * comparison covers good and refused entries alike. The damaged archives are good ones with a
 * number replaced or a byte added, which leaves the rest intact and ties each refusal to one
 * cause.
 */
import { expect, test } from 'vitest'
import { EXPORT_MAX_BYTES } from './file-error'
import { bytesOf, fileOf, fixture } from './test-files'
import { utf8 } from './text'
import { isZip, readZipEntries, readZipEntry } from './zip'

const text = Array.from({ length: 120 }, (_, n) => `${n} ${n * n} привет`).join('\n')

async function readAll(name: string) {
  const file = fileOf(fixture(name))
  const entries = await readZipEntries(file)
  // The error is caught for each entry by itself: otherwise one refused entry would reject the
  // whole list.
  return Promise.all(
    entries.map(async entry => [
      entry.name,
      await readZipEntry(file, entry).then(utf8, (error: Error) => error.message),
    ]),
  )
}

test('Archives of Debian’s zip open, at every level', async () => {
  expect(await readAll('debian.zip')).toEqual([
    ...Array.from({ length: 10 }, (_, level) => [`Папка/уровень ${level}.txt`, text]),
    ['bzip2.txt', 'сжатие 12 не поддерживается'],
    ['secret.txt', 'архив зашифрован'],
  ])
})

test('Archives with long sizes and with the longest comment open', async () => {
  expect(await readAll('zip64.zip')).toEqual([
    ['text.txt', text],
    ['Папка/уровень 0.txt', text],
  ])
  expect(await readAll('python.zip')).toEqual([['Папка/текст.txt', text]])
})

/**
 * An end record without a comment takes 22 bytes, so place 12 in `patched` is the directory's size
 * and 16 its offset.
 */
const END = 22

/** The archive with other numbers at places counted from its last record. */
function patched(numbers: Record<number, number>) {
  const bytes = fixture('debian.zip')
  const view = new DataView(bytes.buffer)
  for (const [at, value] of Object.entries(numbers))
    view.setUint32(bytes.length - END + Number(at), value, true)
  return bytes
}

const joined = (...parts: Uint8Array[]) => new Uint8Array(Buffer.concat(parts))

// The comment in python.zip is as long as can be, so one more byte pushes the end record out of
// the part that is searched.
test.each([
  [
    'with its end too far from the end',
    joined(fixture('python.zip'), new Uint8Array(1)),
    'нет оглавления zip',
  ],
  ['that is empty', new Uint8Array(), 'нет оглавления zip'],
  ['whose directory stands elsewhere', patched({ 16: 5 }), 'битое оглавление zip'],
])('An archive %s is refused', async (_, bytes, message) => {
  await expect(readZipEntries(fileOf(bytes))).rejects.toThrow(message)
})

test('No directory can fill the memory', async () => {
  const hole = { at: 0, size: 2 * EXPORT_MAX_BYTES }
  // The declared size is cut to what the source holds, so the source itself must be larger than
  // the limit for this check to be reached.
  const file = fileOf(patched({ 12: EXPORT_MAX_BYTES + 1, 16: 0 }), hole)
  await expect(readZipEntries(file)).rejects.toThrow('битое оглавление zip')
  // That one read is of the tail: the refusal comes before the directory is asked for.
  expect(file.reads).toHaveLength(1)
})

test('An entry that isn’t where the directory says is refused', async () => {
  const file = fileOf(fixture('zip64.zip'))
  const [entry] = await readZipEntries(file)
  // One byte on, the signature no longer matches; five bytes before the end, a header of 30
  // doesn't fit; the last offset is far past the file.
  for (const offset of [entry!.offset + 1, file.size - 5, 2 ** 60])
    await expect(readZipEntry(file, { ...entry!, offset })).rejects.toThrow('битая запись zip')
})

test('Zip files are known by their first bytes', () => {
  const known = ['PK\x03\x04', 'PK\x05\x06', 'PK\x03', 'PK\x01\x02', 'Pk\x03\x04', ''].map(start =>
    isZip(bytesOf(start)),
  )
  expect(known).toEqual([true, true, false, false, false, false])
})
