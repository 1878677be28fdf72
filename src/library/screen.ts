/*
 * Draws the Library's screen and answers what is pressed, typed and scrolled on it. `look` fetches
 * the files and repaints; `draw` gathers the entries from them, narrows them by search, kind or
 * system files, and sets the pinned ones apart. What is being looked at lives in the variables of
 * this module and is mostly reset by `closed`, while pins, sort, view and the system filter are
 * kept in `state.library105` and saved. Presses change one or the other, and the next drawing
 * shows it.
 */
import './library.late.css'
import { startBuildChat } from '#chats/chat'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { fileStore20, type ListedFile } from '#files/store'
import { confirmDlg132 } from '#kit/dialogs'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'
import { isWide } from '#kit/screen-size'
import { choiceField, type Options, screenRows, settingGroup } from '#kit/setting-rows'
import { offerUndo } from '#kit/undo'
import { coverOf, endingOf, firstWords } from '#library/covers'
import { type Kind, keptEntries, kindNames, type LibraryEntry, sortEntries105 } from '#library/entries'
import { readTexts } from '#library/file-texts'
import { known } from '#library/files'
import { openEntry, placeOf } from '#library/open-entry'
import { projectEntries, spaceRows } from '#library/spaces'
import { systemFiles } from '#library/system-files'
import { type DeedName, deedNames } from '#library/what-can-be-done'
import { dayWord, emptyLine, line, listTop } from '#memory/record-list'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'
import { genArtFor138 } from '#studio/colours-until-there'

const screen = 'settings-library105'
const mostPinned = 100
/** As many as a desk shows. More follow as one scrolls. */
const step = 20
const sorts: Options = [
  ['opened', 'Last opened'],
  ['created', 'Last changed'],
  ['title', 'Title'],
]

/**
 * Filled by `look`, while `entries` is made from it in `draw`. Titles and the online check in
 * `remove` read `entries`, so they know what the last drawing knew.
 */
let files: readonly ListedFile[] = []
let entries: LibraryEntry[] = []
let query = ''
let kind: Kind | '' = ''
/**
 * How many of the unpinned entries are drawn. It goes back to one step whenever the kind, the
 * system filter or the search changes, so that a new list starts short.
 */
let shown = step
let system: ReadonlySet<string> = new Set()
/** Null while nothing is being selected. */
let selected: Set<string> | null = null
/** The entries are the same as at the last letter. */
let isSearching = false

/**
 * The searchable form of each entry, kept by the entry object itself. While one types the objects
 * stay the same, so a long text is prepared once and not at every letter; forms of dropped entries
 * can be collected with them.
 */
const forms = new WeakMap<LibraryEntry, string>()

function holds(entry: LibraryEntry, words: ReturnType<typeof searchWords>): boolean {
  const form = forms.get(entry) ?? searchForm(`${entry.title}\n${entry.text()}`)
  forms.set(entry, form)
  return holdsWords(form, words)
}

const pins = () => state.library105.pinned ?? []

/**
 * The system filter goes before the kind: while it is on, `kind` is not looked at. A search
 * narrows either of them further, and a search without words lets everything through.
 */
function wantedNow(): LibraryEntry[] {
  const words = searchWords(query)
  const { sys121 } = state.library105
  return entries.filter(
    (one) => (sys121 ? system.has(one.id) : !kind || one.kind === kind) && (words.length === 0 || holds(one, words)),
  )
}

const isProject = (entry: LibraryEntry) => entry.kind === 'project'

export function draw(): Markup {
  // While one types, the entries are neither gathered nor sorted again. The flag holds for a
  // single drawing, so the next repaint from anywhere else takes in what has changed.
  if (!isSearching) entries = sortEntries105([...keptEntries(files), ...projectEntries()], state.library105)
  isSearching = false
  const wanted = wantedNow()
  const isAll = !query && !kind && !state.library105.sys121
  // Each pin with its place, so that pinned entries stand in the order of the pins and not in the
  // chosen sort. A pin whose entry is filtered out or gone is simply not drawn.
  const places = new Map(pins().map((id, place) => [id, place]))
  const pinned = wanted
    .filter(({ id }) => places.has(id))
    .sort((one, other) => places.get(one.id)! - places.get(other.id)!)
  const others = pinned.length > 0 ? wanted.filter(({ id }) => !places.has(id)) : wanted
  // Among all that is kept they stand apart.
  const rest = isAll ? others.filter((one) => !isProject(one)) : others
  // Counts what fits the filter, not just the part drawn so far. In the unfiltered view unpinned
  // projects are missing from it, as they stand under "Spaces".
  const count = pinned.length + rest.length
  // With nothing but projects, or with no entries at all, there is nothing to search or sort, so
  // the top is left out. The system filter keeps it, or there would be no button to turn that
  // filter off.
  return html`<div class="library" data-view="${isGridNow() ? 'grid' : 'list'}" ${selected && html`data-selecting`}>
    ${(state.library105.sys121 || !entries.every(isProject)) && top(count)}
    <div id="libraryList105">
      ${section(pinned.length > 0 ? 'Pinned' : '', pinned)}
      ${section(pinned.length > 0 && rest.length > 0 ? 'All' : '', rest.slice(0, shown))}
      ${count === 0 && emptyLine(isAll ? nothingYet : nothingFound())}
    </div>
    ${isAll && !selected && settingGroup('Spaces', spaceRows(others.filter(isProject)))}
    ${isAll && !selected && settingGroup('More of yours', screenRows(screen))}
  </div>`
}

const nothingYet =
  'Nothing saved here yet — apps that you have built, files that you attach, pictures, notes and goals will show up here.'
const nothingFound = () =>
  query
    ? `Nothing here has “${query}”.`
    : state.library105.sys121
      ? 'No system files.'
      : 'Nothing of that kind is here.'

function top(count: number): Markup {
  // A kind gets its button if some entry has it, whatever the search or filter hides just now. So
  // the buttons do not come and go while one types.
  const present = new Set(entries.map((one) => one.kind))
  const { sys121: isSystem = false } = state.library105
  // "All" has the empty value and so is on while `kind` is empty. "System files" has that value
  // too, and therefore passes its own state and its own press.
  const chip = (value: string, name: string, isOn = !isSystem && kind === value, press = 'kind') =>
    html`<button type="button" class="library-kind" data-press="${press}" data-id="${value}" aria-pressed="${String(isOn)}">${name}</button>`
  const isGrid = isGridNow()
  return html`<div class="library-top" data-key="top">
    ${listTop({ id: 'librarySearch105', query, label: 'Search the Library', placeholder: 'Search everything…' })}
    <div class="library-kinds" role="group" aria-label="Show">${chip('', 'All')}${(Object.keys(kindNames) as Kind[])
      .filter((one) => present.has(one))
      .map((one) =>
        chip(one, kindNames[one][1]),
      )}${(isSystem || entries.some(({ id }) => system.has(id))) && chip('', 'System files', isSystem, 'system')}</div>
    ${
      selected
        ? html`<div class="library-bar"><span role="status">${selected.size} selected</span>
        <button type="button" class="button danger" data-press="deleteSelected" ${selected.size === 0 && html`disabled`}>Delete</button>
        <button type="button" class="button" data-press="select">Cancel</button></div>`
        : html`<div class="library-bar"><span>${count.toLocaleString()} ${count === 1 ? 'thing' : 'things'}</span>
        ${kind === 'build' && isWide() && html`<button type="button" class="button quiet" data-press="newBuild" title="Start a new build">+ New build</button>`}
        <label><span class="visually-hidden">Sort by</span>${choiceField('sort', sorts, state.library105.sort ?? 'opened')}</label>
        <button type="button" class="icon-button" data-press="turn" title="${isGrid ? 'Show as a list' : 'Show as a grid'}" aria-label="${isGrid ? 'Show as a list' : 'Show as a grid'}">${icon(isGrid ? 'list' : 'grid')}</button>
        <button type="button" class="icon-button" data-press="select" title="Select" aria-label="Select">${icon('select')}</button></div>`
    }
  </div>`
}

/**
 * An empty list gives false instead of a section, so no heading stands above nothing.
 */
const section = (title: string, list: readonly LibraryEntry[]) =>
  list.length > 0 &&
  html`<section data-key="section-${title}">${title && html`<h2>${title}</h2>`}<div class="library-entries">${list.map(card)}</div></section>`

const icons: Readonly<Record<Kind, IconName>> = {
  ...{ build: 'web', media: 'image', document: 'file', file: 'file', note: 'notes', goal: 'goals' },
  ...{ task: 'check', idea: 'ideas', meeting: 'calendar', course: 'study', project: 'folder' },
}

function card(entry: LibraryEntry): Markup {
  const { id, title, at } = entry
  // Undefined while nothing is being selected, otherwise whether this one is picked. In a
  // selection, an entry whose place has no `remove` gets a disabled button and no tick.
  const isPicked = selected?.has(id)
  // Goals and tasks are deleted where they live.
  const canPick = selected && placeOf(id).at.remove !== undefined
  return html`<article class="library-entry" data-key="${id}" data-kind="${entry.kind}">
    <button type="button" class="library-open" data-press="openKept" data-id="${id}" ${selected && (canPick ? html`aria-pressed="${String(isPicked)}"` : html`disabled`)}>
      ${cover(entry)}<span class="library-name"><b dir="auto">${title}</b><small>${line(kindNames[entry.kind][0], entry.about(), dayWord(at))}</small></span>
    </button>
    ${
      selected
        ? canPick && html`<span class="library-tick" aria-hidden="true">${isPicked && icon('check')}</span>`
        : html`<button type="button" class="icon-button" data-press="showMenu" data-id="${id}" aria-haspopup="menu" aria-label="Actions for ${title}">${icon('more')}</button>`
    }
  </article>`
}

/**
 * A build counts as a web page if some line of its text ends in ".html" or ".htm", as "index.html"
 * does; otherwise it gets the sign for code. Media are told apart by the ending of their title,
 * and one without a known ending is taken for an image.
 */
const iconOf = ({ kind, title, text }: LibraryEntry): IconName =>
  kind !== 'media'
    ? kind === 'build' && !/\.html?$/im.test(text())
      ? 'code'
      : icons[kind]
    : /\.(?:mp4|mov|webm|mkv|avi|m4v)$/i.test(title)
      ? 'video'
      : /\.(?:mp3|wav|ogg|m4a|aac|flac|opus)$/i.test(title)
        ? 'voice-note'
        : 'image'

const looks = { PDF: 'red', XLS: 'green', CSV: 'green', ODS: 'green', PPT: 'orange', ZIP: 'orange' } as const
/**
 * Three letters are enough: "XLSX" is cut to "XLS" and becomes green. An ending that is not in the
 * table is blue.
 */
const lookOf = (ending: string) => looks[ending.slice(0, 3) as keyof typeof looks] ?? 'blue'

/** What it looks like: its picture, the colours of an app, or the sheet of paper that it is. */
function cover(entry: LibraryEntry): Markup {
  // The first that fits wins: a picture, then the colours of an app, then a sheet. On the sheet
  // stands either the file's ending or the first words of the entry, not both.
  const picture = coverOf(entry)
  if (picture)
    return html`<span class="library-cover"><img src="${picture}" alt="" loading="lazy" decoding="async" /></span>`
  if (entry.kind === 'build') {
    return html`<span class="library-cover" data-art style="background: ${genArtFor138(entry.title, 'app')}">${icon(iconOf(entry))}</span>`
  }
  const ending = entry.kind === 'document' || entry.kind === 'file' ? endingOf(entry) : ''
  const words = ending ? '' : firstWords(entry)
  return html`<span class="library-cover" data-sheet>${words && html`<span class="library-words" aria-hidden="true">${words}</span>`}${
    ending ? html`<i data-look="${lookOf(ending)}">${ending}</i>` : icon(iconOf(entry))
  }</span>`
}

/**
 * Pins are written here for the whole screen, so the limit holds for each change made on it. New
 * ones are put in front, which means that the oldest at the end fall off.
 */
const setPins = (next: readonly string[]) => {
  state.library105.pinned = next.slice(0, mostPinned)
  save()
}

export const pin105 = (id: string): void => setPins([id, ...pins().filter((one) => one !== id)])
export const unpin105 = (id: string): void => setPins(pins().filter((one) => one !== id))

/**
 * From [a, b, c], moving b up takes it out, gives place 1 - 1 = 0 and leaves [b, a, c]. Without
 * `Math.max` the first one moved up would get -1, which `toSpliced` counts from the end. A place
 * beyond the end just means the end.
 */
function move(id: string, by: 1 | -1): void {
  const others = pins().filter((one) => one !== id)
  const place = Math.max(0, pins().indexOf(id) + by)
  setPins(others.toSpliced(place, 0, id))
}

/**
 * The files and the system ids are replaced together, and `known` is filled before the repaint, so
 * that whatever looks a file up there while drawing finds it.
 */
async function look(): Promise<void> {
  ;[files, system] = await Promise.all([fileStore20.listAll(), systemFiles()])
  for (const { id, name, type, refs } of files) known.set(id, { name, type, refs })
  repaint()
}

const titleOf = (id: string) => entries.find((entry) => entry.id === id)?.title ?? ''

/** On a desk beside the button, and the same on a phone. */
function openActions(id: string, button: HTMLElement): void {
  // The full id, such as "file:7", is what pins and entries use; the place where the entry lives
  // knows it as "7".
  const { at, id: own } = placeOf(id)
  const isPinned = pins().includes(id)
  const moves = isPinned && pins().length > 1
  // A place without `deeds` offers none. A deed that is missing or false gets no row, and the
  // order is that of `deedNames`.
  const can = at.deeds?.(own) ?? {}
  const rows: (readonly [label: string, sign: IconName, act: () => unknown] | false)[] = [
    isPinned ? ['Unpin', 'unpin', () => unpin105(id)] : ['Pin', 'pin', () => pin105(id)],
    moves && ['Move up', 'up', () => move(id, -1)],
    moves && ['Move down', 'down', () => move(id, 1)],
    ...(Object.keys(deedNames) as DeedName[]).map((name) => {
      const act = can[name]
      return act ? ([deedNames[name].label, deedNames[name].icon, act] as const) : false
    }),
    at.remove !== undefined && ['Delete', 'delete', () => remove([id])],
  ]
  // The buttons carry their place in this filtered list, and the press reads the same list.
  // Numbering the rows before the filter would run the wrong deed.
  const there = rows.filter((row) => row !== false)
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.setAttribute('role', 'menu')
  menu.setAttribute('aria-label', `Actions for ${titleOf(id)}`)
  paint(
    menu,
    there.map(
      ([label, sign], place) =>
        html`<button type="button" role="menuitem" class="${label === 'Delete' && 'danger'}" data-deed="${place}">${icon(sign)}${label}</button>`,
    ),
  )
  // The menu closes before the deed starts, since a deed may take long or open something itself.
  // The repaint waits until the deed is done.
  onPress(menu, {
    'data-deed': (place) => {
      closeMenu()
      void Promise.resolve(there[Number(place)]![2]()).then(repaint)
    },
  })
  // A menu that is still open goes first, and then this one is put into the page, so two do not
  // stand there together.
  closeMenu()
  document.body.append(menu)
  openMenu(menu, button, () => menu.remove(), 'right')
}

const isApp = (id: string) => id.startsWith('build:')

/** What can come back goes at once, with the way back beside it. An app takes its page offline, so that is asked first. */
async function remove(ids: readonly string[]): Promise<boolean> {
  // Whether something is online is read from the line under its title, so this depends on the word
  // "online" in what `about` gives.
  const isOnline = ids.some((id) =>
    entries
      .find((entry) => entry.id === id)
      ?.about()
      .includes('online'),
  )
  const things = ids.length === 1 ? `“${titleOf(ids[0]!)}”` : `${ids.length} things`
  const detail = [
    isOnline && 'What is online goes offline too.',
    !ids.every(isApp) && 'Files are deleted for good.',
    'A chat in which an app was made keeps a copy of it until the chat is deleted.',
  ]
  // The question comes if at least one app is among them. A no leaves everything as it was and
  // gives false, by which `deleteSelected` keeps the selection.
  if (ids.some(isApp) && !(await confirmDlg132(`Delete ${things}?`, detail.filter(Boolean).join(' ')))) return false
  // Deleted one after another, each giving its way back or nothing. Undo is offered further down
  // if all of them gave one, so it does not bring back just a part.
  const back: (() => unknown)[] = []
  for (const id of ids) {
    const { at, id: own } = placeOf(id)
    const undo = await at.remove?.(own)
    if (undo) back.push(undo)
  }
  // The pins as they were, for the way back. From [a, b], deleting a leaves [b]; if c is pinned
  // meanwhile, there are [c, b], and undo makes [a, b, c]: the old order, then what came since.
  const pinned = pins()
  setPins(pinned.filter((id) => !ids.includes(id)))
  await look()
  if (back.length === ids.length) {
    offerUndo(`${things} deleted`, async () => {
      // Undone in the reverse order, so that each step finds things as its own deletion left them.
      for (const undo of back.toReversed()) await undo()
      setPins([...pinned, ...pins().filter((id) => !pinned.includes(id))])
      await look()
    })
  }
  return true
}

/**
 * Until a view has been chosen, the width decides: a grid from 769 pixels on, a list below.
 */
const isGridNow = () => (state.library105.view ?? (window.innerWidth >= 769 ? 'grid' : 'list')) === 'grid'

/** Lasts, as the view and the order do. */
function showSystem(isOn: boolean): void {
  // `sys121` may be unset, which counts as off. Without a change nothing is saved.
  if (isOn === Boolean(state.library105.sys121)) return
  state.library105.sys121 = isOn
  save()
}

/**
 * The names are those in the `data-press` attributes drawn above, and the argument is the
 * `data-id` beside them. Renaming one here means renaming it there too.
 */
export const presses = {
  goTo: (id: string) => late.openSettingsScreen76?.(id),
  openKept(id: string) {
    // While selecting, a press picks or drops the entry instead of opening it. `delete` gives
    // false if the id was not in the set, and then it is added.
    if (selected) {
      if (!selected.delete(id)) selected.add(id)
      return
    }
    // The time is saved before opening, since opening may lead away from this screen.
    state.library105.opened105 = { ...state.library105.opened105, [id]: Date.now() }
    save()
    return openEntry(id)
  },
  newBuild() {
    late.closeSettings76?.()
    startBuildChat()
  },
  openChannel: async (id: string) => (await import('#chats/lists/space-screen')).openChannelSheet76(id),
  showMenu: openActions,
  kind(value: string) {
    kind = value as Kind | ''
    shown = step
    showSystem(false)
  },
  system() {
    kind = ''
    shown = step
    showSystem(!state.library105.sys121)
  },
  turn() {
    state.library105.view = isGridNow() ? 'list' : 'grid'
    save()
  },
  select() {
    selected = selected ? null : new Set()
  },
  async deleteSelected() {
    if (selected && (await remove([...selected]))) selected = null
  },
}

export const changes = {
  sort(value: string) {
    state.library105.sort = value
    save()
  },
}

export const inputs = {
  search(text: string) {
    query = text
    // Keeps the entries for the drawing that follows. File texts are read beside it, and a repaint
    // comes if that brought something; it gathers the entries anew, so the new texts can be found.
    isSearching = true
    shown = step
    if (text.trim()) void readTexts(files, stop?.signal).then((hasMore) => hasMore && repaint())
  },
}

/**
 * Belongs to one opening of the screen. Aborting it takes off both listeners and signals the
 * reading of texts to stop.
 */
let stop: AbortController | undefined

export async function opened(body: HTMLElement): Promise<void> {
  // If the screen is opened again without having been closed, the earlier listeners would
  // otherwise stay and each scroll would count twice.
  stop?.abort()
  stop = new AbortController()
  const goOn = () => {
    // The next step comes 900 pixels before the end. With a height of 3000 and 700 in view, that
    // is from a scroll position of 1400 on. Once `shown` reaches the number of entries, scrolling
    // draws nothing more.
    if (shown >= entries.length || body.scrollTop + body.clientHeight < body.scrollHeight - 900) return
    shown += step
    repaint()
  }
  const { signal } = stop
  body.addEventListener('scroll', goOn, { signal, passive: true })
  // The view without a choice and the button for a new build depend on the width.
  window.addEventListener('resize', repaint, { signal })
  await look()
}

/**
 * The next opening starts without a search, kind or selection. `files` stays and is replaced by
 * the next `look`.
 */
export function closed(): void {
  stop?.abort()
  selected = null
  query = ''
  kind = ''
  entries = []
  shown = step
}

/** For whoever speaks of it: the Library, with what is searched for, or with one build in the middle. */
export async function openLibrary116(buildId = '', wanted = ''): Promise<void> {
  // The screen is asked for first, then the search is set, and the row is looked for after `look`
  // has repainted. A build that is not among the rows drawn is passed over without an error. The
  // focus must not scroll, or it could move the row out of the middle.
  late.openSettingsScreen76?.(screen)
  query = wanted
  await look()
  const rows = Array.from(document.querySelectorAll<HTMLElement>('#libraryList105 [data-key]'))
  const row = buildId ? rows.find((one) => one.dataset.key === `build:${buildId}`) : undefined
  row?.scrollIntoView({ block: 'center' })
  row?.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
}
