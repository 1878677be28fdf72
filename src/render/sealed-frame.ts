import { guard } from '#core/guard'
import { downloadFile, endingForType } from '#files/downloads'
import { confirmDlg132 } from '#kit/dialogs'
import { safeHref } from '#render/links'
import { hasStoodStill, layAside, noteBegin } from '#render/stood-still'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import address from './frame.html?url'
import handsFiles from './hands-files.js?raw'
import withoutCalls from './without-calls.js?raw'
import writtenWindow from './written-window.js?raw'

interface FrameOptions {
  /** Called when the frame itself can't be loaded, as without a connection. */
  otherwise?: () => void
  /** Another page of the same site, to which `linkInFrame` leads. Without it, such links lead nowhere. */
  pageAt?: (name: string) => string
  /** What the page finds in its store, and who hears of all that it holds from then on. */
  stored?: Stored
  keep?: (stored: Stored) => void
  /** The page may ask and tell something in windows of the browser. This gets what the browser didn't show. */
  unsaid?: (text: string) => void
}

/** Names, each with its text. */
export type Stored = [name: string, text: string][]

/** The frame may load nothing by itself, not even its own address. So it says what it wants, and gets it from here. */
export const linkInFrame = (name: string): string => `#page=${encodeURIComponent(name)}`

interface Shown extends FrameOptions {
  page: string
  isThere: boolean
  /** What has been stored so far, for the page that follows. */
  kept?: unknown
  /** When its user has pressed something there last. */
  pressedAt: number
  /** Of which the page itself knows nothing. */
  line?: MessagePort
}

/** What each frame is to show, and whether it has got it. */
const pages = new WeakMap<HTMLIFrameElement, Shown>()
/** In milliseconds: the news that a frame can be filled may come after the one that it has loaded. */
const patience = 1000

/**
 * Runs a document that others have written: a widget, a preview of a page. Its scripts run, but in an origin of their
 * own and without any connection, so it reaches nothing of ours and nobody else; pictures, styles and scripts have to
 * stand in it. Its forms tell its own scripts that they were sent, and go nowhere. Whatever comes from it by `postMessage` is hostile too. Its links open after a question.
 *
 * A `srcdoc` would not do: it inherits the page's own policy, by which no script of a stranger runs.
 */
export function showInFrame(frame: HTMLIFrameElement, page: string, options: FrameOptions = {}): void {
  listen()
  const aside = frame.previousElementSibling
  if (aside instanceof HTMLElement && aside.matches('.laid-aside')) {
    frame.style.display = ''
    aside.remove()
  }
  if (hasStoodStill(page)) {
    const open = () => {
      noteBegin(page)
      showInFrame(frame, page, options)
    }
    layAside(frame, 'When this was opened last, Vexora stood still. Open it again', open)
    return
  }
  noteBegin(page)
  const shown: Shown = { page, isThere: false, pressedAt: 0, kept: { localStorage: options.stored }, ...options }
  // Until another page has loaded, the former one goes on: it would be taken for that, and get what that has stored.
  const former = pages.has(frame) && { parent: frame.parentNode, next: frame.nextSibling }
  if (former) frame.remove()
  pages.set(frame, shown)
  frame.setAttribute('sandbox', `allow-scripts allow-forms${options.unsaid ? ' allow-modals' : ''}`)
  frame.onload = () => setTimeout(() => shown.isThere || !frame.isConnected || options.otherwise?.(), patience)
  frame.src = address
  if (former) former.parent?.insertBefore(frame, former.next)
}

let isHushed = false

/** While the user is in a call, no page of somebody else may speak: “Yes, delete them” would be taken for the user's. */
export function hushFrames(isOn: boolean): void {
  isHushed = isOn
  // Another tab may end the call when this page has just gone.
  for (const frame of document?.querySelectorAll('iframe') ?? []) pages.get(frame)?.line?.postMessage(isOn)
}

/** The frame that a message has come from, if it's one of these. */
export function senderOf({ source }: MessageEvent): HTMLIFrameElement | undefined {
  if (!source) return undefined
  return Array.from(document.querySelectorAll('iframe')).find(
    (frame) => pages.has(frame) && frame.contentWindow === source,
  )
}

interface News {
  vexoraFrame?: string
  address?: unknown
  name?: unknown
  kept?: unknown
  text?: unknown
  file?: unknown
}

/** Runs there before the page. */
const begins = [withoutCalls, handsFiles, writtenWindow].join('\n')

let isListening = false

function listen(): void {
  if (isListening) return
  isListening = true
  const pressedIn = (frame: Element | null) => pages.get(frame as HTMLIFrameElement)?.pressedAt
  void guard('Keeping the keys', async () => (await import('#render/keep-keys')).keepKeys(pressedIn), undefined)
  window.addEventListener('message', (event: MessageEvent<News | null>) => {
    const { vexoraFrame: wish, address, name, kept, text, file } = event.data ?? {}
    const frame = wish && senderOf(event)
    const shown = frame && pages.get(frame)
    if (!shown) return
    // Where the user can't reach the frame, nobody has pressed a link in it.
    if (wish === 'link') return frame.inert ? undefined : void openLink(address)
    if (wish === 'file') return frame.inert ? undefined : void takeFile(textOf(name), file, shown.pressedAt)
    if (wish === 'unsaid') return shown.unsaid?.(cut(textOf(text), 200))
    if (wish === 'kept') {
      shown.kept = kept
      shown.keep?.(storedIn(kept))
      return
    }
    if (wish === 'page') {
      if (!shown.pageAt) return
      shown.page = shown.pageAt(textOf(name))
      beginAnew(frame)
      return
    }
    // It also begins anew whenever it's moved within the page.
    shown.isThere = true
    const { port1, port2 } = new MessageChannel()
    shown.line = port1
    port1.onmessage = () => {
      shown.pressedAt = Date.now()
    }
    port1.postMessage(isHushed)
    frame.contentWindow?.postMessage({ page: shown.page, kept: shown.kept, begins }, '*', [port2])
  })
}

function storedIn(kept: unknown): Stored {
  const { localStorage } = recordOf(kept)
  if (!(localStorage instanceof Map)) return []
  return Array.from(localStorage, ([name, text]) => [textOf(name), textOf(text)])
}

/** Without a further step for Back. */
function beginAnew({ contentWindow }: HTMLIFrameElement): void {
  contentWindow?.location.replace(new URL(address, location.href))
}

let isAsking = false

/** An address can carry away what was typed or said, so the user sees it first. */
export async function openLink(wanted: unknown): Promise<void> {
  const address = withoutUser(safeHref(wanted))
  if (address && (await mayGoTo('Open this page?', address, 'Open'))) {
    window.open(address, '_blank', 'noopener,noreferrer')
  }
}

/** "https://bank.example@evil.example" leads to the second one. */
function withoutUser(address: string | null): string | null {
  return address && Object.assign(new URL(address), { username: '', password: '' }).href
}

/** In milliseconds: a long document takes its time, and comes long after the press. */
const slowestFile = 60_000

async function takeFile(name: string, file: unknown, pressedAt: number): Promise<void> {
  if (!(file instanceof Blob)) return
  const isPressed = Date.now() - pressedAt < slowestFile
  // Signs that turn the direction of writing make a program look like a picture, and browsers leave out a blank at the end.
  const givenName =
    cut(name.replace(/[\p{Cc}\u200B\u200E\u200F\u202A-\u202E\u2066-\u2069]/gu, ''), 100).replace(/[\s.]+$/, '') ||
    'file'
  // By its type a browser would give it an ending after all has been looked at.
  const shownName = /\.[^.]+$/.test(givenName) ? givenName : `${givenName}.${endingForType(file.type)}`
  if (!(await mayGoTo('Save this file?', shownName, 'Save', isPressed || undefined))) return
  const { handedOver } = await import('#files/loads-from-whom')
  const asked: string[] = []
  const handed = await handedOver(file, shownName, asked)
  const warning = `As soon as it is opened, it can send on what stands in it: ${[...new Set(asked)].slice(0, 5).join(', ')}`
  if (asked.length === 0 || (await confirmDlg132('Save it all the same?', warning, 'Save', 'primary', restMs)))
    downloadFile(isCalledSo(shownName, handed) ? handed : handed.slice(0, handed.size), shownName)
}

/** Firefox gives a text the ending of a drawing, if that is its type. */
const isCalledSo = (name: string, { type }: Blob) => name.toLowerCase().endsWith(`.${endingForType(type)}`)

/** In milliseconds. Whoever presses twice has seen nothing of the question yet. */
const restMs = 700

/** One question at a time, and only after a press. */
export async function mayGoTo(
  question: string,
  about: string,
  label: string,
  isPressed: boolean = navigator.userActivation?.isActive !== false,
): Promise<boolean> {
  if (isAsking || !isPressed) return false
  isAsking = true
  const answer = await confirmDlg132(question, about, label, 'primary', restMs)
  isAsking = false
  return answer
}
