import { switchChat } from '#chats/chat'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { downloadBlob } from '#files/downloads'
import { fileStore20, type ListedFile } from '#files/store'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, type Options, screenRows, settingGroup } from '#kit/setting-rows'
import { offerUndo } from '#kit/undo'
import { fileIdOf, type Kind, keptEntries, kindNames, type LibraryEntry, sortEntries105 } from '#memory/library'
import {
  dayWord,
  emptyLine,
  firstOf,
  line,
  listTop,
  recordButton,
  selectField,
  showMore,
  startAnew,
} from '#memory/record-list'
import { fileInStore, showStoredFile } from '#memory/stored-file'
import { safeHref } from '#render/links'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'

const screen = 'settings-library105'
const mostPinned = 100
const sorts: Options = [
  ['opened', 'Last opened'],
  ['created', 'Last changed'],
  ['title', 'Title'],
]

let files: readonly ListedFile[] = []
let entries: LibraryEntry[] = []
let query = ''
let kind: Kind | '' = ''
let open = ''
/** The entries are the same as at the last letter. */
let isSearching = false

const forms = new WeakMap<LibraryEntry, string>()

function holds(entry: LibraryEntry, words: ReturnType<typeof searchWords>): boolean {
  const form = forms.get(entry) ?? searchForm(entry.text)
  forms.set(entry, form)
  return holdsWords(form, words)
}

const pins = () => state.library105.pinned ?? []

export function draw(): Markup {
  if (!isSearching) entries = sortEntries105(keptEntries(files), state.library105)
  isSearching = false
  const words = searchWords(query)
  const wanted = entries.filter((one) => (!kind || one.kind === kind) && (words.length === 0 || holds(one, words)))
  const places = new Map(pins().map((id, place) => [id, place]))
  const pinned = wanted
    .filter(({ id }) => places.has(id))
    .sort((one, other) => places.get(one.id)! - places.get(other.id)!)
  const rest = wanted.filter(({ id }) => !places.has(id))
  const present = new Set(entries.map((one) => one.kind))
  const kinds: Options = [
    ['', 'Everything'],
    ...(Object.keys(kindNames) as Kind[])
      .filter((one) => present.has(one))
      .map((one) => [one, kindNames[one]] as const),
  ]
  return html`
    <p class="setting-note">Files, notes, goals and whatever else is kept for you, in one place. Pin what you keep coming back to.</p>
    ${
      entries.length > 0 &&
      html`<div class="setting-form" data-key="filters">
      ${listTop({ id: 'librarySearch105', query, label: 'Search the Library', placeholder: 'Search everything…' })}
      <div class="key-field">${selectField('kind', 'Show', kinds, kind)}${selectField('sort', 'Sort by', sorts, state.library105.sort ?? 'opened')}</div>
    </div>`
    }
    <div id="libraryList105" class="record-part">
      ${settingGroup('Pinned', pinned.map(entryRow))}
      ${settingGroup(pinned.length > 0 ? 'All' : '', firstOf(rest, entryRow))}
      ${
        wanted.length === 0 &&
        emptyLine(
          entries.length > 0
            ? `Nothing here has “${query}”.`
            : 'Nothing saved here yet — files that you attach, notes, goals and ideas will show up here.',
        )
      }
      ${!query && !kind && settingGroup('More of yours', screenRows(screen))}
    </div>`
}

const one: Readonly<Record<Kind, string>> = {
  build: 'Build',
  document: 'Document',
  media: 'Media',
  file: 'File',
  note: 'Note',
  goal: 'Goal',
  task: 'Task',
  idea: 'Idea',
  meeting: 'Meeting',
  course: 'Course',
}

function entryRow(entry: LibraryEntry): Markup {
  const { id, title, about, at } = entry
  const row = actionRow({ title, about: line(one[entry.kind], dayWord(at), about), press: 'openKept', id })
  return html`<div data-key="${id}"><div class="row-beside">${row}<button type="button" class="button quiet" data-press="showMenu" data-id="${id}" aria-expanded="${String(id === open)}" aria-label="Actions for ${title}">${icon('more')}</button></div>${id === open && drawActions(id)}</div>`
}

function drawActions(id: string): Markup {
  const isPinned = pins().includes(id)
  return html`<div class="record-detail"><div class="setting-buttons">
    ${recordButton(isPinned ? 'Unpin' : 'Pin', 'pin', id)}
    ${isPinned && pins().length > 1 && html`${recordButton('Move up', 'moveUp', id)}${recordButton('Move down', 'moveDown', id)}`}
    ${fileIdOf(id) && html`${recordButton('Download', 'download', id)}${recordButton('Delete', 'deleteFile', id, 'danger')}`}
  </div></div>`
}

/** Leads to where it lives. Its screen is told first which one to show. */
const ways: Readonly<Record<Kind, (id: string) => unknown>> = {
  build(id) {
    const build = (state.jobShelf20 as { id?: string; chatId?: string; workerUrl?: string; nodeUrl?: string }[]).find(
      (one) => one.id === id,
    )
    const page = safeHref(build?.workerUrl || build?.nodeUrl)
    if (build?.chatId && state.chats[build.chatId]) {
      late.closeSettings76?.()
      switchChat(build.chatId)
    } else if (page) window.open(page, '_blank', 'noopener,noreferrer')
    else notify20('action', 'That build could not be opened right now.')
  },
  document: showStoredFile,
  media: showStoredFile,
  file: showStoredFile,
  async note(id) {
    const { showNote } = await import('#memory/notes-tab')
    late.openSettingsScreen76?.('settings-memory')
    showNote(id)
    await late.showMemoryTab?.('notes')
  },
  goal: (id) => late.openGoal104?.(id),
  task: async (id) => show('settings-tasks104', id, (await import('#memory/tasks-screen')).showTask),
  idea: async (id) => show('settings-ideas105', id, (await import('#memory/ideas-screen')).showIdea),
  meeting: async (id) => show('settings-meetings', id, (await import('#memory/meetings-screen')).showMeeting),
  course: async (id) => show('settings-study76', id, (await import('#memory/study-screen')).showCourse),
}

function show(place: string, id: string, showOne: (id: string) => void): void {
  late.openSettingsScreen76?.(place)
  showOne(id)
  repaint()
}

const setPins = (next: readonly string[]) => {
  state.library105.pinned = next.slice(0, mostPinned)
  save()
}

function move(id: string, step: 1 | -1): void {
  const others = pins().filter((one) => one !== id)
  const place = Math.max(0, pins().indexOf(id) + step)
  setPins(others.toSpliced(place, 0, id))
}

async function look(): Promise<void> {
  files = await fileStore20.listAll()
  repaint()
}

export const presses = {
  more: showMore,
  goTo: (id: string) => late.openSettingsScreen76?.(id),
  openKept(id: string) {
    const found = entries.find((entry) => entry.id === id)
    if (!found) return
    state.library105.opened105 = { ...state.library105.opened105, [id]: Date.now() }
    save()
    return ways[found.kind](id.slice(found.kind.length + 1))
  },
  showMenu(id: string) {
    open = open === id ? '' : id
  },
  pin: (id: string) => setPins(pins().includes(id) ? pins().filter((one) => one !== id) : [id, ...pins()]),
  moveUp: (id: string) => move(id, -1),
  moveDown: (id: string) => move(id, 1),
  async download(id: string) {
    const file = await fileInStore(fileIdOf(id))
    const isSaved = file && (await downloadBlob(file, file.name)).ok
    if (!isSaved) notify20('action', 'This item cannot be downloaded just now.')
  },
  /** For all who refer to it: what is deleted here must not come back with the next look. */
  async deleteFile(entryId: string) {
    const id = fileIdOf(entryId)
    const [record, whole] = await Promise.all([fileStore20.get(id), fileStore20.fileOf(id)])
    const refs = files.find((file) => file.id === id)?.refs ?? 1
    for (let left: number | null = refs; left; ) left = await fileStore20.releaseRef(id)
    await look()
    offerUndo(`“${record?.name || 'File'}” deleted`, async () => {
      if (record) await fileStore20.put(id, { ...record })
      if (whole) await fileStore20.keepFile(id, whole, true)
      for (let count = 1; count < refs; count += 1) await fileStore20.addRef(id)
      await look()
    })
  },
}

export const changes = {
  kind(value: string) {
    kind = value as Kind
    startAnew()
  },
  sort(value: string) {
    state.library105.sort = value
    save()
  },
}

export const inputs = {
  search(text: string) {
    query = text
    isSearching = true
    startAnew()
  },
}

export const opened = look

/** For whoever speaks of a build: the Library, with that build in the middle. One that is gone opens the Library alone. */
export async function openLibrary116(buildId = ''): Promise<void> {
  late.openSettingsScreen76?.(screen)
  await look()
  const rows = Array.from(document.querySelectorAll<HTMLElement>('#libraryList105 [data-key]'))
  const row = buildId ? rows.find((one) => one.dataset.key === `build:${buildId}`) : undefined
  row?.scrollIntoView({ block: 'center' })
  row?.querySelector<HTMLElement>('.row')?.focus({ preventScroll: true })
}

export function closed(): void {
  open = ''
  query = ''
  kind = ''
  entries = []
  startAnew()
}
