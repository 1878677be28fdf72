/*
 * Shows one picture over the whole window and lets the reader turn, zoom, save, quote, copy or
 * share it. Opening collects the pictures of the chat, raises the viewer as a layer and shows the
 * chosen one; closing empties the state at once but hides the element only after exitTime. The
 * buttons act on the current address and name held in this module, so these must be set before an
 * action and read before closing. Listeners are bound once per viewer element, at its first
 * opening.
 */
import { addToComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import { blobRegistry } from '#files/blobs'
import { downloadBlob } from '#files/downloads'
import { copyText } from '#kit/clipboard'
import { raise } from '#kit/layers'
import { displaySurface20, notify20 } from '#kit/notices'
import { byId, findId } from '#kit/page'
import { exitTime } from '#kit/screen-size'
import { handOn } from '#kit/share-sheet'
import { bindZoom, type Zoom } from '#render/zoom'

interface Picture {
  address: string
  name: string
}

/** What is shown; both are empty while the viewer is closed. */
let lbUrl = ''
let lbName = ''
/** The pictures of the conversation, which the viewer can go through. */
let others: Picture[] = []
/**
 * Takes the raised layer down again; set exactly while the viewer is open, and undefined during
 * the closing.
 */
let lower: (() => void) | undefined
let exit: ReturnType<typeof setTimeout> | undefined

const enlarged = 2.5

/** Shows one picture with the whole window to itself. */
export function openLightbox(address: string, name = ''): void {
  const viewer = findId('lightbox')
  if (!viewer) return
  // Opening the image surface reports which one it has displaced; a browser surface has its own
  // closing to do.
  if (displaySurface20().open('image').closed === 'browser') void late.lvClose102?.()
  // A closing may still be under way. Its timer would hide the viewer just opened and take the
  // picture's address away.
  clearTimeout(exit)
  delete viewer.dataset.closing
  const zoom = wire(viewer)
  // Collected at each opening, so a picture that joins the chat meanwhile can be turned to only
  // after the next one.
  others = picturesInChat()
  viewer.classList.remove('hidden')
  // Opening a second picture while one is shown keeps the layer there is, so a single call of
  // lower still undoes it.
  lower ??= raise(viewer, { close: closeLightbox, focus: viewer })
  show(address, name, zoom)
}

export function closeLightbox(): void {
  const viewer = findId('lightbox')
  if (!viewer || viewer.classList.contains('hidden') || viewer.dataset.closing) return
  viewer.dataset.closing = 'true'
  // Emptied before the timer runs, so that download, copy and share do nothing while the viewer
  // fades, and turn finds no place to start from.
  lbUrl = ''
  lbName = ''
  displaySurface20().close()
  lower?.()
  lower = undefined
  exit = setTimeout(() => {
    viewer.classList.add('hidden')
    delete viewer.dataset.closing
    zooms.get(viewer)?.reset()
    byId('lbImg').removeAttribute('src')
  }, exitTime)
}

function show(address: string, name: string, zoom: Zoom): void {
  lbUrl = address
  lbName = name
  const picture = byId<HTMLImageElement>('lbImg')
  picture.src = address
  picture.alt = name || 'Picture'
  byId('lbFailed').classList.add('hidden')
  zoom.reset()
  // The second of three gives place 1 and "2 / 3". A picture from elsewhere gives -1, which leaves
  // the count empty and hides both buttons.
  const place = others.findIndex((one) => one.address === address)
  byId('lbPlace').textContent = place >= 0 && others.length > 1 ? `${place + 1} / ${others.length}` : ''
  byId('lbPrevious').hidden = place <= 0
  byId('lbNext').hidden = place < 0 || place === others.length - 1
  // A button that has just led to the last one is gone, and the keys with it.
  if (document.activeElement?.closest('[hidden]')) byId('lightbox').focus()
}

function turn(step: 1 | -1): void {
  const place = others.findIndex(({ address }) => address === lbUrl)
  // Past either end the index finds nothing, so the picture stays; there is no going round.
  const next = place < 0 ? undefined : others[place + step]
  if (next) show(next.address, next.name, wire(byId('lightbox')))
}

function picturesInChat(): Picture[] {
  const shown = document.querySelectorAll<HTMLImageElement>(
    '#messages :is(.img-card > img, [data-open-sent] > img, [data-open-shot] img)',
  )
  // One entry per address, under the name found first. With a, a, b in the list, turn would find
  // the first a each time and never reach b.
  const found = new Map<string, Picture>()
  for (const picture of shown) {
    const { src } = picture
    const sent = picture.closest<HTMLElement>('[data-open-sent]')?.dataset.openSent
    const made = picture.parentElement?.querySelector<HTMLElement>('[data-dl-source76]')?.dataset.name
    if (src && !found.has(src)) found.set(src, { address: src, name: sent ?? made ?? '' })
  }
  return Array.from(found.values())
}

/**
 * Remembers which viewer elements are wired, so that opening again adds no second set of
 * listeners, without keeping a removed element alive.
 */
const zooms = new WeakMap<HTMLElement, Zoom>()

function wire(viewer: HTMLElement): Zoom {
  const wired = zooms.get(viewer)
  if (wired) return wired
  const stage = byId('lbStage')
  const picture = byId('lbImg')
  const button = byId('lbZoom')
  // The tap handler uses toggle, which is declared further down; that works as long as bindZoom
  // calls it only later, on a real tap.
  const zoom = bindZoom(stage, {
    picture: () => picture,
    close: closeLightbox,
    turn,
    staysPut: true,
    // The second press of two belongs to the first: whoever presses twice wants to see more.
    tap: (tap) => tap.isOnPicture && !tap.isSecond && toggle(tap),
    whenEnlarged(factor) {
      viewer.classList.toggle('enlarged68', factor > 1)
      button.ariaPressed = String(factor > 1)
    },
  })
  zooms.set(viewer, zoom)
  wireButtons(viewer)
  const toggle = (around?: { x: number; y: number }) => zoom.enlarge(zoom.factor > 1 ? 1 : enlarged, around)
  // One that no pointer has made: it comes from a screen reader.
  picture.addEventListener('click', ({ detail }) => detail === 0 && toggle())
  // Ignored once lbUrl is empty, so an error that arrives after closing shows no message.
  picture.addEventListener('error', () => lbUrl && byId('lbFailed').classList.remove('hidden'))
  button.addEventListener('click', () => toggle())
  byId('lbPrevious').addEventListener('click', () => turn(-1))
  byId('lbNext').addEventListener('click', () => turn(1))
  viewer.addEventListener('keydown', (event) => {
    const [x, y] = arrows[event.key] ?? [0, 0]
    if (!x && !y) return
    event.preventDefault()
    // The picture moves against the arrow: ArrowRight shifts it by -80, which brings its right
    // side into view. Unenlarged, left and right turn instead, and up and down do nothing.
    if (zoom.factor > 1) zoom.moveBy(-x * keyStep, -y * keyStep)
    else if (x) turn(x as 1 | -1)
  })
  return zoom
}

const keyStep = 80
const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

function wireButtons(viewer: HTMLElement): void {
  viewer.addEventListener('click', ({ target }) => {
    // Only a press on the bare background closes; one on a button or the picture has another
    // target.
    if (target === viewer || target === byId('lbStage')) closeLightbox()
  })
  const actions = {
    lbClose: closeLightbox,
    lbClose2: closeLightbox,
    lbDownloadBtn: download,
    lbReplyBtn: reply,
    lbCopyBtn: copy,
    lbShareBtn: share,
  }
  for (const [id, act] of Object.entries(actions)) byId(id).addEventListener('click', () => void act())
}

async function download(): Promise<void> {
  if (!lbUrl) return
  // A blob still in the registry is saved directly; otherwise the address is handed over.
  const { ok } = await downloadBlob(blobRegistry.get(lbUrl) ?? lbUrl, lbName || 'image.jpg')
  if (!ok) notify20('fail', 'The download did not start — try again.')
}

function reply(): void {
  // Built before closing, because closeLightbox empties lbName.
  const line = `> [image: ${lbName || 'image'}]\n`
  closeLightbox()
  // Whoever has sent the picture has named it.
  addToComposer(line, { pasted: [line.trim()] })
}

async function copy(): Promise<void> {
  if (!lbUrl) return
  if (await copyText(lbUrl)) notify20('action', 'Image link copied.')
  else notify20('fail', 'Could not copy the image link.')
}

async function share(): Promise<void> {
  if (!lbUrl) return
  // Only "copied" and "failed" are answered with a notice; any other result stays silent.
  const shared = await handOn({ text: lbUrl, sheet: { title: lbName || 'Image', url: lbUrl } })
  if (shared === 'copied') notify20('action', 'Sharing is not available here — image link copied.')
  if (shared === 'failed') notify20('fail', 'Could not share this image.')
}
