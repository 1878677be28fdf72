import { guard } from '#core/guard'
import type { Attachment } from '#files/attachment'
import { libraries, loadPdfReader, openPdf } from '#files/libraries'
import { html, paint } from '#kit/markup'

interface Drawing {
  /** How many pages at most. */
  most: number
  /** How much larger a page of this width is drawn than it is. */
  scale(width: number): number
  quality: number
  isWanted?(): boolean
}

interface Drawn {
  pages: string[]
  count: number
}

const mostShown = 30

/** Shows the pages of a PDF as pictures, all of them at once. The work ends when their place leaves the page. */
export async function renderPdfPages54(bytes: Uint8Array<ArrayBuffer>, body: HTMLElement): Promise<void> {
  const isWanted = () => body.isConnected
  paint(body, html`<p class="viewer-note">Rendering PDF pages…</p>`)
  const drawn = await guard(
    'Drawing the pages of a PDF',
    () => drawPages(bytes, { most: mostShown, scale: () => 1.6, quality: 0.85, isWanted }),
    null,
  )
  if (!isWanted()) return
  if (!drawn?.pages.length) {
    return paint(body, html`<p class="viewer-note">The PDF renderer could not load — Download still works.</p>`)
  }
  const { pages, count } = drawn
  const all = count > mostShown ? ` of ${count}` : ''
  paint(
    body,
    html`${pages.map((page, place) => html`<img src="${page}" alt="PDF page ${place + 1}">`)}<p class="viewer-note">PDF preview (${pages.length}${all} ${count === 1 ? 'page' : 'pages'}) — Download saves the file itself.</p>`,
  )
}

async function drawPages(
  bytes: Uint8Array<ArrayBuffer>,
  { most, scale, quality, isWanted = () => true }: Drawing,
  item?: Attachment,
): Promise<Drawn> {
  if (!(await loadPdfReader())) return { pages: [], count: 0 }
  const task = openPdf(libraries.pdf!, bytes)
  try {
    const pdf = await task.promise
    const count = pdf.numPages
    if (item) item.pageCount20 = count
    // One surface for all: each takes some five megabytes.
    const canvas = document.createElement('canvas')
    const pages: string[] = []
    for (let number = 1; number <= Math.min(count, most) && isWanted(); number += 1) {
      const page = await pdf.getPage(number)
      const { width } = page.getViewport({ scale: 1 })
      const viewport = page.getViewport({ scale: scale(width) })
      canvas.width = Math.round(viewport.width)
      canvas.height = Math.round(viewport.height)
      if (!canvas.getContext('2d')) break
      await page.render({ canvas, viewport }).promise
      pages.push(canvas.toDataURL('image/jpeg', quality))
      page.cleanup()
    }
    return { pages, count }
  } finally {
    await task.destroy()
  }
}
