// @vitest-environment jsdom
import { File } from 'node:buffer'
import { afterEach, expect, test, vi } from 'vitest'
import { archiveOf } from './export-reader'
import { pickImportFile, pickImportFolder } from './pick'
import { utf8 } from './text'

// The last test takes `document` away, and this brings it back even if that test fails.
afterEach(() => vi.unstubAllGlobals())

/** Answers the open file chooser as the page would hear it. */
function answer(event: 'change' | 'cancel', ...files: File[]) {
  // The input is already there, as choosing a file puts it on the page before its promise is
  // returned.
  const input = document.querySelector('input')!
  // `files` has no setter for a plain array, so the input gets a property of its own that hides
  // it.
  Object.defineProperty(input, 'files', { value: files })
  input.dispatchEvent(new Event(event))
  return input
}

/**
 * The constructor takes no relative path; a browser sets it only for files from a picked folder.
 */
const fileAt = (path: string, text: string) =>
  Object.defineProperty(new File([text], path.split('/').at(-1)!), 'webkitRelativePath', { value: path })

test('A file is picked, and the chooser leaves the page', async () => {
  // Not awaited yet: the promise settles only once `answer` has sent its event.
  const picking = pickImportFile()
  const input = answer('change', new File(['hi'], 'chat.txt'))
  const archive = await archiveOf((await picking)!)
  expect(archive.paths).toEqual(['chat.txt'])
  expect(utf8(await archive.read('chat.txt'))).toBe('hi')
  expect([input.accept, input.isConnected]).toEqual([expect.stringContaining('.zip,.json,.txt'), false])
})

test('A folder is picked with what lies in it', async () => {
  const picking = pickImportFolder()
  const input = answer('change', fileAt('Chat/result.json', '{}'), fileAt('Chat/photos/1.jpg', 'one'))
  const archive = await archiveOf((await picking)!)
  // The archive is named after the first part of the first file's path.
  expect(archive).toMatchObject({ name: 'Chat', paths: ['Chat/result.json', 'Chat/photos/1.jpg'] })
  expect(utf8(await archive.read('Chat/photos/1.jpg'))).toBe('one')
  expect(input.hasAttribute('webkitdirectory')).toBe(true)
})

test('Nothing is picked when the chooser is closed, or can’t be shown', async () => {
  for (const pick of [pickImportFile, pickImportFolder]) {
    const picking = pick()
    // No files come with the event, and the empty list turns into null.
    expect(answer('cancel').isConnected).toBe(false)
    expect(await picking).toBeNull()
  }
  // Stands for an environment without a page, where nothing is chosen and no error is thrown.
  vi.stubGlobal('document', undefined)
  expect([await pickImportFile(), await pickImportFolder()]).toEqual([null, null])
})
