import { detectEol } from '#agents/runtime/edit-match'
import { withLineEnds } from '#agents/runtime/lines'
import './canvas.late.css'
import { command } from '#browser/workspace/send'
import { bringCopiesUp, saveCanvasFile } from '#builder/canvas/save'
import { folderOf, hostedAssetUri83 } from '#builder/delivery/assets'
import { isOnlyHere } from '#builder/delivery/only-here'
import { hostedEntry75, hostedPages } from '#builder/delivery/single-page'
import { earlierVersions } from '#builder/finished/file-history'
import type { BuildJob, FileVersion } from '#builder/job/job-record'
import { allPaths } from '#builder/plan/files-in-plan'
import { focusComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId, findId, onPress } from '#kit/page'
import { isDesktop19, matches, widths } from '#kit/screen-size'
import { linkInFrame, type Stored, showInFrame } from '#render/sealed-frame'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { fileCalled } from '#rules/builds/project-paths'
import { begunLarge, inQuotes } from '#rules/text'

/** What was typed into a file and isn't saved yet, with what the file held when the typing began. */
interface Draft {
  text: string
  before: string
}

/** What the canvas shows. It waits while another chat is open, and nothing of it is saved. */
interface Target {
  chatId: string
  path: string
  /** The user wants to see this file, and not just the first one. */
  isChosen: boolean
  drafts: Map<string, Draft>
  /** The page is shown in place of the text. */
  isTried: boolean
  /** It was opened to try the page, so Back has no text to lead to. */
  beganWithPage: boolean
}

let target: Target | null = null
let shownPage = ''
let shownFiles: BuildJob['files']
/** On a phone it covers everything. */
let lower: (() => void) | undefined

/** By chat: what is typed there waits while the canvas shows the files of another one. */
const draftsOf = new Map<string, Target['drafts']>()
// With the page it would be gone, so the browser asks first.
window.addEventListener('beforeunload', (event) => {
  if ([...draftsOf.values()].some(({ size }) => size > 0)) event.preventDefault()
})

const frame = html`
  <header class="canvas-head">
    <h2 id="canvasTitle20" dir="auto">Canvas</h2>
    <div id="canvasViews" class="segments" role="group" aria-label="What is shown">
      <button type="button" data-canvas-view="page">App</button>
      <button type="button" data-canvas-view="text">Files</button>
    </div>
    <button type="button" id="canvasSave20" class="button primary">Save</button>
    <button type="button" class="icon-button canvas-window" data-build-window title="Open in a window" aria-label="Open in a window">${icon('external')}</button>
    <button type="button" id="canvasClose20" class="icon-button" title="Close" aria-label="Close">${icon('close')}</button>
  </header>
  <div id="canvasFiles20" class="canvas-files" role="group" aria-label="Files"></div>
  <div class="canvas-stage">
    <select id="canvasVersions" class="input canvas-versions" aria-label="Earlier versions of this file" hidden></select>
    <textarea id="canvasEditor20" aria-label="File editor" spellcheck="false" autocapitalize="off" autocomplete="off" autocorrect="off" wrap="off" dir="ltr"></textarea>
    <div id="canvasPicture" class="canvas-picture" hidden></div>
    <p id="canvasNote" class="canvas-note" role="status" hidden></p>
    <iframe id="canvasPage" title="The page of this build" hidden></iframe>
  </div>`

const jobOf = ({ chatId }: Target): BuildJob | null => state.chats[chatId]?.buildJob ?? null
const textNow = ({ drafts }: Target, { files = {} }: BuildJob, path: string) =>
  drafts.get(path)?.text ?? files[path] ?? ''

/** Shows the chat's build beside it, as files to edit or as the page to use. False when it has none. */
export function openCanvas20(chat: Chat | null, path?: string, view: 'text' | 'page' = 'text'): boolean {
  const root = findId('canvas20')
  const job = chat?.buildJob
  if (!root || !chat || !job) return false
  if (!root.firstElementChild) {
    paint(root, frame)
    wireCanvas20(root)
  }
  const drafts: Target['drafts'] = draftsOf.get(chat.id) ?? new Map()
  draftsOf.set(chat.id, drafts)
  const asked = path && (fileCalled(allPaths(job), path) ?? path)
  target = {
    chatId: chat.id,
    path: asked || Object.keys(job.files ?? {})[0] || '',
    isChosen: Boolean(asked),
    drafts,
    isTried: view === 'page',
    beganWithPage: view === 'page',
  }
  // There is room for one thing beside the chat.
  if (byId('app').classList.contains('bw-open')) command('workspace-closed')
  setShown(true)
  draw()
  if (!matches(`(min-width: ${widths.lists}px)`)) lower ??= raise(root, { close: () => void leaveCanvas() })
  // On a phone the keyboard would cover what there is to see.
  if (isDesktop19() && view === 'text') byId('canvasEditor20').focus({ preventScroll: true })
  return true
}

export function wireCanvas20(root: HTMLElement): void {
  const once = (id: string, act: () => unknown) => {
    const button = byId(id)
    if (button.dataset.wired20) return
    button.dataset.wired20 = '1'
    button.addEventListener('click', () => void act())
  }
  once('canvasSave20', saveCanvas20)
  once('canvasClose20', leaveCanvas)
  onPress(root, {
    'data-canvas-file': (path) => {
      if (!target) return
      Object.assign(target, { path, isChosen: true, isTried: false } satisfies Partial<Target>)
      draw()
    },
    'data-build-window': () => {
      const chat = target && state.chats[target.chatId]
      if (chat) void late.openBuildWindow?.(chat)
    },
    'data-canvas-view': (view) => {
      if (!target) return
      target.isTried = view === 'page'
      draw()
    },
  })
  const editor = byId<HTMLTextAreaElement>('canvasEditor20')
  editor.addEventListener('input', () => noteTyped(editor.value))
  const versions = byId<HTMLSelectElement>('canvasVersions')
  versions.addEventListener('change', () => {
    const job = target && jobOf(target)
    const version = job && earlierVersions(job, target!.path).find(({ id }) => id === versions.value)
    if (!version?.content) return
    noteTyped(version.content)
    draw()
  })
  root.addEventListener('keydown', (event) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 's') return
    event.preventDefault()
    void saveCanvas20()
  })
}

function noteTyped(typed: string): void {
  const job = target && jobOf(target)
  if (!target || !job) return
  const { path, drafts } = target
  const before = drafts.get(path)?.before ?? job.files?.[path] ?? ''
  // The editor knows one end of a line, and a file from Windows would be changed in all of its lines.
  const text = withLineEnds(typed, detectEol(before))
  const wasNoted = drafts.has(path)
  if (text === before) drafts.delete(path)
  else drafts.set(path, { text, before })
  target.isChosen = true
  if (wasNoted !== drafts.has(path)) drawFiles(target, job)
}

function draw(): void {
  const job = target && jobOf(target)
  if (!target || !job) return
  const { path, isTried } = target
  shownFiles = job.files
  const pages = hostedEntry75(job)
  const title = isTried ? job.projectName && begunLarge(job.projectName) : path
  byId('canvasTitle20').textContent = title || 'Your app'
  byId('canvasViews').hidden = pages === null
  for (const button of document.querySelectorAll<HTMLElement>('[data-canvas-view]')) {
    button.setAttribute('aria-pressed', String((button.dataset.canvasView === 'page') === isTried))
  }
  drawFiles(target, job)
  drawText(target, job)
  drawPage(target, job)
}

function drawFiles({ path: open, drafts, isTried }: Target, { files = {} }: BuildJob): void {
  byId('canvasFiles20').hidden = isTried
  const paths = Object.keys(files)
  const rows = paths.map((path) => {
    const isChanged = drafts.has(path)
    const folder = folderOf(path)
    return html`<button type="button" data-canvas-file="${path}" aria-current="${String(path === open)}" title="${path}"><bdi><span>${folder && `${folder}/`}</span><span>${path.slice(folder ? folder.length + 1 : 0)}</span></bdi>${
      isChanged && html`<span class="canvas-dot" role="img" aria-label="edited"></span>`
    }</button>`
  })
  paint(byId('canvasFiles20'), paths.length > 0 ? rows : html`<p class="muted">No files yet.</p>`)
  byId('canvasFiles20')
    .querySelector('[aria-current="true"]')
    ?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' })
  const save = byId<HTMLButtonElement>('canvasSave20')
  save.hidden = !open || (isTried && !drafts.has(open))
  save.disabled = !open || !drafts.has(open)
}

function drawText(shown: Target, job: BuildJob): void {
  const { path, isTried } = shown
  const isText = !job.binaryFiles116?.[path]
  const editor = byId<HTMLTextAreaElement>('canvasEditor20')
  const text = isText ? textNow(shown, job, path) : ''
  // The place of the cursor goes with every new text.
  if (editor.value !== withLineEnds(text, '\n')) editor.value = text
  if (editor.dataset.path !== path) editor.scrollTo?.(0, 0)
  editor.dataset.path = path
  editor.hidden = isTried || !isText
  drawVersions(isTried || !isText ? [] : earlierVersions(job, path))
  editor.readOnly = !path
  const picture = byId('canvasPicture')
  picture.hidden = isTried || isText
  if (picture.hidden) return
  const address = hostedAssetUri83(job, path)
  paint(
    picture,
    address?.startsWith('data:image/')
      ? html`<img src="${address}" alt="${path}">`
      : html`<p class="muted">This file is no text, so it can’t be changed here.</p>`,
  )
}

const time = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/** The one that is chosen stands in the editor, where its user may change it further before they save it. */
function drawVersions(versions: readonly FileVersion[]): void {
  const list = byId('canvasVersions')
  list.hidden = versions.length === 0
  const options = versions.map(({ id, at }) => html`<option value="${id}">As it was on ${time.format(at)}</option>`)
  paint(list, [html`<option value="">Earlier versions</option>`, ...options])
}

/** The project's pages as they would be with what is typed, saved or not. */
function drawPage(shown: Target, job: BuildJob): void {
  const page = byId<HTMLIFrameElement>('canvasPage')
  const note = byId('canvasNote')
  page.hidden = !shown.isTried
  note.hidden = true
  if (!shown.isTried) {
    shownPage = ''
    page.removeAttribute('src')
    return
  }
  const typed = Object.fromEntries(Array.from(shown.drafts, ([path, { text }]) => [path, text]))
  const files = { ...job.files, ...typed }
  const { html, pages } = hostedPages({ ...job, files }, linkInFrame)
  tellMissing(note, [html, ...Object.values(pages)].join('\n'), job)
  // Where a page is being edited, that one comes first.
  const text = (shown.isChosen && pages[shown.path]) || html || ''
  const all = JSON.stringify([text, pages])
  if (all === shownPage) return
  shownPage = all
  const pageAt = (name: string) => pages[name] ?? html ?? ''
  showInFrame(page, text, {
    pageAt,
    stored: job.pageStore,
    keep: (stored) => keepEntered(shown.chatId, stored),
    unsaid: (said) => tellUnsaid(note, said, job),
    otherwise() {
      note.hidden = false
      note.textContent = 'The page can’t be shown without a connection.'
    },
  })
}

/** In characters. */
const mostStored = 200_000

function keepEntered(chatId: string, stored: Stored): void {
  const chat = state.chats[chatId]
  if (!chat?.buildJob || stored.flat().join('').length > mostStored) return
  chat.buildJob.pageStore = stored
  save(chat)
}

/** In here a page reaches nobody, so that it can do no harm. */
function tellMissing(note: HTMLElement, page: string, { hosted75: hosted }: BuildJob): void {
  const loadsMore =
    /<(?:script[^<>]*\ssrc|link[^<>]*\srel=["']?stylesheet[^<>]*\shref)\s*=\s*["']?(?:https?:)?\/\//i.test(page)
  if (!loadsMore) return
  note.hidden = false
  paint(note, html`This page also loads parts from the web. They are left out here.${elsewhere(hosted)}`)
}

/** Some browsers show no windows of a page that stands in another one. */
function tellUnsaid(note: HTMLElement, said: string, { hosted75: hosted }: BuildJob): void {
  note.hidden = false
  paint(
    note,
    html`The page says: ${inQuotes(said)} Your browser shows its messages and questions only in a tab of its own.${elsewhere(hosted)}`,
  )
}

function elsewhere(hosted: BuildJob['hosted75']): Markup | '' {
  const url = hosted?.workerUrl ?? hosted?.nodeUrl
  if (!url) return ''
  return html` <a href="${url}" target="_blank" rel="noopener noreferrer">${isOnlyHere(url) ? 'Open in a tab' : 'Open it online'}</a>`
}

/** Writes what stands in the editor into the build. False when nothing was written; the user then knows why. */
export async function saveCanvas20(): Promise<boolean> {
  const saved = target
  const chat = saved && state.chats[saved.chatId]
  const job = chat?.buildJob
  if (!saved?.path || !chat || !job) return false
  const { path, drafts } = saved
  const draft = drafts.get(path)
  const there = job.files?.[path] ?? ''
  if (draft && draft.before !== there && draft.text !== there) {
    const question =
      'It was changed by the build after you had opened it. What stands there now is replaced by your text.'
    if (!(await confirmDlg132(`Replace ${path}?`, question, 'Replace'))) return false
  }
  // What is typed while the change waits for its turn goes along.
  let written = ''
  const textNowOf = () => {
    written = textNow(saved, job, path)
    return written
  }
  if (!(await saveCanvasFile(chat, job, path, textNowOf))) return false
  void guard('Bringing copies of a build up to date', async () => bringCopiesUp(chat, job, path), undefined)
  const later = drafts.get(path)
  if (later?.text === written) drafts.delete(path)
  else if (later) drafts.set(path, { ...later, before: written })
  if (target === saved) draw()
  return true
}

export function closeCanvas20(): void {
  const root = findId('canvas20')
  if (!root) return
  const hadFocus = root.contains(document.activeElement)
  if (target) draftsOf.delete(target.chatId)
  target = null
  shownPage = ''
  lower?.()
  lower = undefined
  setShown(false)
  findId('canvasPage')?.removeAttribute('src')
  if (hadFocus && isDesktop19()) focusComposer()
}

/** Closes it, but loses nothing that was typed. */
async function leaveCanvas(): Promise<void> {
  const names = [...(target?.drafts.keys() ?? [])]
  const question = `Your changes to ${names.join(', ')} aren’t saved and will be lost.`
  if (names.length === 0 || (await confirmDlg132('Close without saving?', question, 'Close'))) closeCanvas20()
}

/** Back on a phone, and Escape beside the text. */
export function backFromCanvas(): boolean {
  const root = findId('canvas20')
  if (!target || !root) return false
  const { activeElement } = document
  if (isDesktop19() && (!root.contains(activeElement) || activeElement?.id === 'canvasEditor20')) return false
  if (target.isTried && !target.beganWithPage) {
    target.isTried = false
    draw()
  } else void leaveCanvas()
  return true
}

// Also after an undo, and where another window has changed it.
shows(() => {
  if (!target) return
  // On a phone it covers the chats.
  if (!lower) setShown(state.currentChatId === target.chatId)
  if (jobOf(target)?.files !== shownFiles) refreshCanvas(target.chatId)
})

/** While another chat is open it would be taken for that one's. */
function setShown(isShown: boolean): void {
  const root = byId('canvas20')
  if (root.hidden !== isShown) return
  root.hidden = !isShown
  root.classList.toggle('hidden', !isShown)
  byId('app').classList.toggle('canvas-open', isShown)
}

/** The build has changed something. What the user is typing stays as it is. */
export function refreshCanvas(chatId: string): void {
  if (target?.chatId !== chatId) return
  const job = jobOf(target)
  if (!job) {
    closeCanvas20()
    return
  }
  if (!target.path) target.path = Object.keys(job.files ?? {})[0] ?? ''
  // While files are still being written, the page would begin anew with each of them.
  if (!target.isTried || !isInFlightJobStatus1(job.status)) draw()
}
