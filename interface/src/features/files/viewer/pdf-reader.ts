/**
 * Builds a whole HTML page as one string; its script fetches a PDF from the given address and
 * draws it on canvases with pdf.js. The library comes by a script tag, then the worker and the
 * document by `fetch`. Every page first gets an empty sheet in the proportions of page one, so the
 * scroll height is roughly right from the start. A sheet is drawn once it is within 800 pixels of
 * the window, and leaves `waiting` before that, so scrolling can't draw it twice. Errors end in
 * `fail`, which shows them and tells a parent window.
 */
const PDF_LIB_BASE = 'https://cdn.jsdelivr.net/npm/pdfjs-dist@3.11.174/build/'
/**
 * Belongs to the exact bytes of `pdf.min.js` at the version in `PDF_LIB_BASE`, so the two change
 * together. With another hash the browser refuses the script, `window.pdfjsLib` stays undefined
 * and `show` ends with "the library is missing".
 */
const LIBRARY = 'sha384-/1qUCSGwTur9vjf/z9lmu/eCUYbpOTgSjmpbMQZ1/CtX2v/WcAIKqRv+U1DUCG6e'
/**
 * For `pdf.worker.min.js`, and given to `fetch`, as a worker's address can't carry a hash. The
 * checked bytes become a blob address, which also gets round the ban on starting a worker from
 * another origin. On a mismatch `fetch` rejects and `read` throws. It has to change along with the
 * library, since pdf.js wants both at the same version.
 */
const WORKER = 'sha384-SnzOobpRMLXZ52iJvZm/C0fYw0OQemTXzTjIsdsfMcrCtCEe9qgzxTd3RSklO5x2'

/** As a value in a script of a page, which nothing in it can end. */
const inScript = (value: string) => JSON.stringify(value).replaceAll('<', '\\u003c')

/** A page of its own that draws a document, for hosts that show one in a web view and have no reader. */
export const pdfReaderHtml = (address: string, { bg, text }: { bg: string; text: string }) => `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=5">
<style>
body { margin: 0; background: ${bg}; color: ${text}; font: 15px system-ui, sans-serif; }
#note { padding: 24px; text-align: center; }
#pages { display: flex; flex-direction: column; align-items: center; gap: 8px; padding: 8px 0; }
#pages div { background: #fff; box-shadow: 0 1px 4px rgb(0 0 0 / 20%); }
canvas { display: block; width: 100%; }
</style>
<script src="${PDF_LIB_BASE}pdf.min.js" integrity="${LIBRARY}" crossorigin="anonymous"></script>
</head>
<body>
<div id="note">…</div>
<div id="pages"></div>
<script>
const note = document.getElementById('note')
const pages = document.getElementById('pages')

function fail(error) {
  note.hidden = false
  note.textContent = 'PDF: ' + (error && error.message || error)
  if (parent !== window) parent.postMessage('fail', '*')
}

async function read(address, options) {
  const answer = await fetch(address, options).catch(() => null)
  if (!answer || !answer.ok) throw new Error('read')
  return answer.arrayBuffer()
}

async function show() {
  if (!window.pdfjsLib) throw new Error('the library is missing')
  const worker = await read(${inScript(`${PDF_LIB_BASE}pdf.worker.min.js`)}, { integrity: ${inScript(WORKER)} })
  pdfjsLib.GlobalWorkerOptions.workerSrc = URL.createObjectURL(new Blob([worker], { type: 'text/javascript' }))
  const data = await read(${inScript(address)})
  const pdf = await pdfjsLib.getDocument({ data, isEvalSupported: false }).promise
  note.hidden = true
  const width = innerWidth - 16
  const ratio = Math.min(devicePixelRatio || 1, 2)
  const first = (await pdf.getPage(1)).getViewport({ scale: 1 })
  const waiting = new Set()
  for (let number = 1; number <= pdf.numPages; number++) {
    const sheet = document.createElement('div')
    sheet.style.width = width + 'px'
    sheet.style.height = width * first.height / first.width + 'px'
    pages.append(sheet)
    waiting.add({ sheet, number })
  }
  async function draw({ sheet, number }) {
    const page = await pdf.getPage(number)
    const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width * ratio })
    const canvas = document.createElement('canvas')
    canvas.width = viewport.width
    canvas.height = viewport.height
    sheet.append(canvas)
    sheet.style.height = canvas.height / ratio + 'px'
    await page.render({ canvasContext: canvas.getContext('2d'), viewport }).promise
  }
  // By its place: a web view in the background never says what can be seen.
  function drawNear() {
    for (const page of [...waiting]) {
      const { top, bottom } = page.sheet.getBoundingClientRect()
      if (bottom <= -800 || top >= innerHeight + 800) continue
      waiting.delete(page)
      draw(page).catch(fail)
    }
  }
  addEventListener('scroll', drawNear, { passive: true })
  addEventListener('resize', drawNear)
  drawNear()
}
show().catch(fail)
</script>
</body>
</html>
`
