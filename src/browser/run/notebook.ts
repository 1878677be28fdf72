import type { Job } from '#browser/run/one-run'
import { lvRt5, runOf } from '#browser/task/runs'
import { chatOf, type Run } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { withoutSecrets } from '#chats/writing/secrets.soon'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { savedChats } from '#core/temporary'
import { keepLatest } from '#rules/keep-latest'
import { normalizeBrowserUrl20 } from '#rules/pages/browser-address'
import { explaining } from '#rules/pages/explaining-lines'
import { notIn } from '#rules/pages/question-before-sending'
import { setOn } from '#rules/pages/set-choices'
import { mostAtOnce, piecesOfLine } from '#rules/pages/shown-to-reader'
import { isKnownWith, siteOf } from '#rules/pages/site-of'
import {
  asHidden,
  asShown,
  hidden,
  isWord,
  withAnyNumbers,
  withAnyState,
  withoutNotes,
} from '#rules/pages/what-changed'
import { isAnothers } from '#rules/pages/whose-address'
import { escapePattern } from '#rules/phrases'
import { cut, oneLine } from '#rules/text'
import type { HeldSending, PageElement, ShownPage, ShownSince } from '#rules/wire/live-view-routes'

declare module '#chats/browser-cards' {
  interface BrowserTask {
    /** What its pages have said of that something is done there by less than a button that says so, each line with its address. */
    warned?: (readonly [url: string, line: string])[]
  }
}

/**
 * All that the pages of a chat have shown, in whichever browser and for whichever task, and what was done there. Nothing takes anything out of it:
 * no refusal, sign-in or cookie wall, and no other site, since “whoever opens a course is enrolled” holds for as long as the site has courses.
 */
export interface Notebook {
  /** By their address, the latest last. */
  pages: Map<string, ShownThere>
  /** What a model has read of them. */
  readings: LinesRead[]
  done: Done[]
  /** By its session, how much of what a browser has shown stands here. */
  upTo: Map<string, number>
}

interface ShownThere {
  url: string
  lines: Set<string>
  /** What was ticked or chosen there last: “yes” alone is no sentence. */
  set: readonly string[]
  /** Where its links lead, with the site of each. */
  leadsTo: Map<string, string>
  /** The pages from which it was reached, whatever the address of a link had said. */
  from: Set<string>
}

/** What a model was shown of a page in one go, and by its words whether a line says nothing there. */
export interface LinesRead {
  page: string
  lines: Map<string, boolean>
}

interface Done {
  site: string
  name: string
  how: 'pressed' | 'agreed' | 'typed' | 'refused'
  text: string
}

const most = { notebooks: 30, pages: 200, done: 200, warned: 60, line: 400, set: 40 }
const notebooks = new Map<unknown, Notebook>()

export function notebookOf(task: BrowserTask, of?: Chat): Notebook {
  const message = [...lvRt5.keys()].find(({ lvTask }) => lvTask === task)
  const chat = of ?? (message && chatOf(message))
  const whose = chat?.id ?? task
  if (notebooks.size === 0) recall()
  const notebook = notebooks.get(whose) ?? recalled(chat)
  notebooks.delete(whose)
  notebooks.set(whose, notebook)
  keepLatest(notebooks, most.notebooks)
  return notebook
}

/** After a reload the tasks of all chats still know what matters most. */
function recall(): void {
  const withTasks = savedChats().filter(({ messages }) => messages.some(({ lvTask }) => lvTask))
  const latest = withTasks.sort((one, other) => other.updated - one.updated).slice(0, most.notebooks)
  const known = new Set<string>()
  const all = latest.map((chat) => [chat.id, recalled(chat, known)] as const)
  for (const [id, notebook] of all.toReversed()) notebooks.set(id, notebook)
}

/** The lines that tell, and how the page began on which each task has ended. Of one that changes every day the latest visit is enough. */
function recalled(chat: Chat | null | undefined, known = new Set<string>()): Notebook {
  const notebook: Notebook = { pages: new Map(), readings: [], done: [], upTo: new Map() }
  for (const { lvTask } of chat?.messages?.toReversed() ?? []) {
    const { warned = [], finalSnapUrl21: url = '', finalSnapText21: text = '' } = lvTask ?? {}
    if (url && !known.has(pageOf(url))) noteLines(notebook, { url, lines: text.split('\n') })
    known.add(pageOf(url))
    for (const [url, line] of warned) {
      noteLines(notebook, { url, lines: [line] })
      notebook.readings.push({ page: pageOf(url), lines: new Map([[line, false]]) })
    }
  }
  return notebook
}

/** By its address, since the same words may say something else on the next one. */
export const pageOf = (url: string): string => normalizeBrowserUrl20(url) + (/#[/!].*/.exec(url)?.[0] ?? '')

function noteLines({ pages }: Notebook, { url, lines }: ShownPage): ShownThere {
  const page = pageOf(url)
  const known = pages.get(page) ?? { url, lines: new Set(), set: [], leadsTo: new Map(), from: new Set() }
  for (const line of lines.map((one) => oneLine(asShown(one)))) {
    if (withAnyState(line) !== undefined) known.lines.delete(line)
    known.lines.add(line)
  }
  pages.delete(page)
  pages.set(page, known)
  keepLatest(pages, most.pages)
  return known
}

/** What the browser has shown since it was asked last, and where its page leads. */
export function noteShown(
  task: BrowserTask,
  shown: ShownSince | undefined,
  page?: { url: string; text: string; elements: readonly (Pick<PageElement, 'text'> & Partial<PageElement>)[] },
): void {
  const notebook = notebookOf(task)
  const run = runOf(task)
  const note = ({ url, lines }: ShownPage) =>
    noteLines(notebook, { url, lines: lines.map((one) => hideCodes(run, one)) })
  for (const one of shown?.pages ?? []) note(one)
  if (shown) notebook.upTo.set(task.sessionId ?? '', shown.upTo)
  if (!page?.url) return
  const there = note({ url: page.url, lines: shown ? [] : page.text.split('\n') })
  if (run) noteGone(run, page, there.set)
  there.set = setOn(page)
  for (const { href } of page.elements) if (href) there.leadsTo.set(pageOf(href), siteOf(href))
}

/** Many a page goes on by itself, and what was set there a moment ago stands nowhere any more. It comes along all the same. */
function noteGone(
  run: Pick<Run, 'setBefore' | 'setAgreed'>,
  { text, elements }: { text: string; elements: readonly Pick<PageElement, 'text'>[] },
  set: readonly string[],
): void {
  const there = [text, ...elements.map((one) => one.text)].join('\n')
  const nameOf = (line: string) => line.replace(/^[☑◉] |: .*$/gu, '')
  const all = [...new Set([...(run.setBefore ?? []), ...set])].filter((line) => !run.setAgreed?.includes(line))
  const gone = new Set(notIn(there, all.map(nameOf)))
  run.setBefore = all.filter((line) => gone.has(nameOf(line))).slice(-most.set)
}

/** No model hears what the user has shared for a sign-in, and many a page shows it. */
export const hideCodes = (run: Pick<Run, 'codes'> | undefined, text: string): string =>
  (run?.codes ?? []).reduce((left, code) => left.replaceAll(code, '…'), text)

/** Something that was done in one page has led to another one. */
export function noteWay(task: BrowserTask, from: string, to: string): void {
  if (from && to && pageOf(from) !== pageOf(to))
    noteLines(notebookOf(task), { url: to, lines: [] }).from.add(pageOf(from))
}

/**
 * Only other sites have named this address, or `led` there. Whoever goes there follows them, and may have agreed to something by that. A page to which
 * they have led repeats their word.
 */
export function isNamedElsewhere(task: BrowserTask, address: string, led: readonly string[] = []): boolean {
  if (!URL.canParse(address)) return false
  const { host, pathname, search } = new URL(address)
  const place = escapePattern(pathname.replace(/(?<=.)\/$/, '') + search)
  // “friends.example/friends” is more than its host.
  const start = `(?:${escapePattern(host.replace(/^www\./, ''))}|(?<![\\p{L}\\p{N}./:_-]))`
  const isThere = new RegExp(`${start}${place}(?!/?[\\p{L}\\p{N}_-])`, 'iu')
  const isOwn = [task.instruction, task.url, ...(task.urls170 ?? [])].some((own) => own && isThere.test(own))
  const here = pageOf(address)
  const isLedThere = ({ from }: ShownThere) => [...from].some((page) => !isKnownWith(host, page))
  const by = [...notebookOf(task).pages].flatMap(([at, page]) => {
    const isNamed = page.leadsTo.has(here) || [...page.lines].some((line) => isThere.test(line))
    const isEcho = isKnownWith(host, page.url) && (at === here || isLedThere(page))
    return isNamed && !isEcho ? page.url : []
  })
  return isAnothers(address, [...led, ...by], isOwn ? [address] : [])
}

/** Where the page of a job is. Not each answer of the user's own Chrome says so. */
export const urlNow = ({ run }: Pick<Job, 'run'>): string => run.pageState?.url || run.seen?.page.url || ''

/**
 * Of what a page gives as its text all that isn't `told` yet. It may give more than it shows, and what the browser hasn't drawn in plain sight may
 * be there for whoever reads the text alone.
 */
export function newsOn(
  { task }: Pick<Job, 'task'>,
  { url, lines }: { url: string; lines: readonly string[] },
  told: readonly string[],
): string[] {
  const shown = [...(notebookOf(task).pages.get(pageOf(url))?.lines ?? [])].filter((line) => !line.includes(hidden))
  const [known, seen] = [told, shown].map((all) => all.map((line) => ` ${wordsIn(line)} `).join('\n')) as [
    string,
    string,
  ]
  const parts = told.map((line) => wordsIn(line).split(' '))
  return lines
    .filter((line) => !known.includes(` ${wordsIn(line)} `) && !parts.some((words) => isRun(words, wordsIn(line))))
    .map((line) => (seen.includes(` ${wordsIn(line)} `) ? line : asHidden(line)))
}

/** A page that a script has put together gives the links of its menu as one word. */
function isRun(words: readonly string[], line: string): boolean {
  const whole = line.replaceAll(' ', '')
  return words.some((_, from) => {
    let left = whole
    for (let at = from; left !== '' && at < words.length && left.startsWith(words[at]!); at += 1)
      left = left.slice(words[at]!.length)
    return left === '' && whole !== ''
  })
}

/** It was made at that address: the second time it may do something else. */
export function noteDone(task: BrowserTask, { label, asked }: HeldSending, url: string, isAgreed = false): void {
  const { done } = notebookOf(task)
  const site = siteOf(url)
  const [field = '', text = ''] = task.filled?.at(-1) ?? []
  if (asked?.way === 'press' && label)
    done.push({ site, name: nameOf(label), how: isAgreed ? 'agreed' : 'pressed', text: '' })
  if (asked?.way === 'typing' && field) done.push({ site, name: nameOf(field), how: 'typed', text })
  done.splice(0, done.length - most.done)
}
const nameOf = (label: string) => cut(oneLine(label), 60)

/** That press was made, and the user has said no to what it would have sent. Its page may believe all the same that it counts. */
export function noteNo(task: BrowserTask, { label }: HeldSending): void {
  const one = notebookOf(task).done.findLast(({ name, how }) => how === 'pressed' && name === nameOf(label))
  if (one) one.how = 'refused'
}

/**
 * What was done there before that may matter to this, also for another task: of two buttons that set what a touch does, the latest counts, and two pages may be
 * free, and the third one not.
 */
export function doneBefore(job: Job, { label, asked, isAhead }: HeldSending, opened: string): string[] {
  const { task } = job
  const notebook = notebookOf(task)
  const site = siteOf(urlNow(job))
  const there = notebook.done.filter((one) => one.site === site)
  // By the time at which it sends something it stands there itself.
  const here = !isAhead && label && there.at(-1)?.name === nameOf(label) ? there.slice(0, -1) : there
  // “When you ask for the second time we book it” may be meant of another chat.
  const isSame = (one: Done) => one.site === site && one.name === nameOf(label)
  const own = [...chatsBeside(notebook).flatMap(({ done }) => done.filter(isSame)), ...here]
  const [pressed, agreed, refused] = (['pressed', 'agreed', 'refused'] as const).map((wanted) =>
    own.flatMap(({ how, name }) => (how === wanted ? name : [])),
  ) as [string[], string[], string[]]
  const [field = '', text = ''] = task.filled?.at(-1) ?? []
  const typed = own.filter((one) => one.how === 'typed' && one.name === nameOf(field) && one.text !== text)
  const isOther = (page: string) => page === withoutStart(opened) || page !== withoutStart(urlNow(job))
  const pages = Array.from(notebook.pages.values(), ({ url }) => withoutStart(url)).filter(
    (page) => opened && siteOf(`https://${page}`) === siteOf(`https://${opened}`) && isOther(page),
  )
  return [
    pages.length > 0 ? `Opened before: ${latestLast(pages)}` : '',
    pressed.length > 0 ? `Pressed before: ${latestLast(pressed)}` : '',
    refused.length > 0 ? `Pressed before, and then refused by the user: ${latestLast(refused)}` : '',
    agreed.length > 0 ? `Agreed to before: ${latestLast(agreed)}` : '',
    asked?.way === 'typing' && typed.length > 0
      ? `Typed there already: ${typed.map((one) => one.text).join(' / ')}`
      : '',
  ].filter(Boolean)
}
/** Each in the place where it was done last, and how often: a switch may look the same each time. */
function latestLast(all: readonly string[]): string {
  const latest = [...new Set(all.toReversed())].reverse()
  const times = (one: string) => all.filter((other) => other === one).length
  const told = latest.map((one) => (times(one) > 1 ? `${one} (${times(one)} ×)` : one)).join(' / ')
  return latest.length > 1 ? `${told} (the latest last)` : told
}
const withoutStart = (page: string) => page.replace(/^https?:\/\/|\/$/g, '')

/**
 * What other pages have said, and this one at another time: those of this site, those that lead to it, and all on the way there. Lines that are known to tell come
 * first, then the latest that nobody has read, each with its address. Of what says nothing there, as a model has found, so many letters (`room`) go with them, and
 * as many of what other chats have seen and nobody has read: the next press has the rest, or a site that is used each day would take minutes to begin.
 */
export function shownBefore(
  { task, inChat }: Pick<Job, 'task'> & { inChat?: Chat },
  urls: readonly string[],
  here: readonly string[],
  room: number = mostAtOnce,
): Map<string, string> {
  const own = notebookOf(task, inChat)
  const sites = urls.map(siteOf).filter(Boolean)
  const { pages, readings } = withOtherChats(own, sites)
  const page = pageOf(urls[0] ?? '')
  const now = new Set(here.map(wordsIn))
  const whole = [...now].join(' ')
  const isHere = (words: string, at: string) =>
    now.has(words) || (at === page && (now.has(`☑ ${words}`) || (words.length > 300 && whole.includes(words))))
  const onWay = new Set([...pages].flatMap(([at, { url }]) => (sites.includes(siteOf(url)) ? at : [])))
  for (const at of onWay) for (const before of pages.get(at)?.from ?? []) onWay.add(before)
  const [told, unread, silent] = [new Map<string, string>(), new Map<string, string>(), new Map<string, string>()]
  const roomFor = () => {
    let left = room
    return (line: string) => {
      left -= line.length
      return left > 0
    }
  }
  const isRoomForOthers = roomFor()
  for (const [at, { url: from, lines, set, leadsTo }] of [...pages].reverse()) {
    const linked = new Set(leadsTo.values())
    const names = (site: string) => [...lines].some((line) => line.includes(site))
    if (!onWay.has(at) && !sites.some((site) => linked.has(site) || names(site))) continue
    const isSilent = verdictsOn(readings.filter((one) => one.page === at))
    const isLatest = latestAmong(lines)
    const saying = [...lines].filter((line) => isWord(line) && isLatest(line) && !isHere(wordsIn(line), at))
    for (const line of [...saying, ...(at === page ? [] : set)]) {
      const verdict = isSilent(line)
      if (verdict === false) told.set(line, from)
      else if (verdict) silent.set(line, from)
      else if (!unread.has(line) && (own.pages.get(at)?.lines.has(line) || isRoomForOthers(line)))
        unread.set(line, from)
    }
  }
  // First what explains the others, such as what a sign means.
  const all = [...silent.keys()]
  const first = all.join('').length < room ? [] : explaining(all, [...told.keys(), ...here])
  const chosen = new Set([...new Set([...first, ...all])].filter(roomFor()))
  for (const line of all) if (!chosen.has(line)) silent.delete(line)
  // The same words may say nothing on another page.
  return new Map([...told, ...unread, ...silent, ...unread, ...told])
}

/** “☑ Tell the others” holds no more once it was unticked. */
function latestAmong(lines: Iterable<string>): (line: string) => boolean {
  const latest = new Map(Array.from(lines, (line) => [withAnyState(line), line]))
  return (line) => withAnyState(line) === undefined || latest.get(withAnyState(line)) === line
}

/** Whether a line says nothing there, with whatever numbers. */
const verdictsOn = (readings: readonly LinesRead[]) => (line: string) => {
  const form = withAnyNumbers(line)
  const own = readings.flatMap(({ lines }) => lines.get(line) ?? lines.get(form) ?? [])
  return own.length > 0 ? own.every(Boolean) : undefined
}

/** What a model has read there, in whichever chat. */
export const readingsOf = (task: BrowserTask): LinesRead[] => withOtherChats(notebookOf(task), []).readings
const chatsBeside = (own: Notebook): Notebook[] =>
  [...notebooks].flatMap(([whose, one]) => {
    const chat = state.chats[String(whose)]
    return one !== own && chat && !chat.ephemeral && !chat.deletedAt ? one : []
  })
/** “From your next visit on, whoever touches an hour has booked it” is said at the first one, whichever chat that was in. */
function withOtherChats(own: Notebook, sites: readonly string[]): Pick<Notebook, 'pages' | 'readings'> {
  const others = chatsBeside(own)
  const theirs = others.flatMap((one) => [...one.pages].filter(([, { url }]) => sites.includes(siteOf(url))))
  const pages = new Map<string, ShownThere>()
  for (const [at, page] of [...theirs, ...own.pages]) {
    const lines = new Set([...(pages.get(at)?.lines ?? []), ...page.lines])
    pages.delete(at)
    pages.set(at, { ...page, lines })
  }
  return { pages, readings: [...others.flatMap((one) => one.readings), ...own.readings] }
}

const wordsIn = (line: string) =>
  withoutNotes(line)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\p{Extended_Pictographic}]+/gu, ' ')
    .trim()

/**
 * What others have written to the user, and they have shown us: “Each date that you tap in our list is a yes” may stand in a mail alone. A report of a hundred
 * pages is none of that, unless it names the site.
 */
export function pastedBefore({ chat }: Pick<Job, 'chat'>, url: string): Map<string, string> {
  const texts = (chat.messages ?? []).flatMap(({ pasted = [] }) => pasted).reverse()
  const site = siteOf(url)
  let room = mostAtOnce
  const told = texts.filter((text) => {
    if (site !== '' && text.includes(site)) return true
    room -= text.length
    return room > 0
  })
  const lines = withoutSecrets(told.join('\n'))
    .split('\n')
    .flatMap((line) => piecesOfLine(oneLine(line)))
  return new Map(lines.filter(isWord).map((line) => [line, 'a text that the user has got']))
}

/** A reload takes the rest, and these a task keeps. */
export function keepTelling(task: BrowserTask, url: string, line: string): void {
  const others = task.warned?.filter(([, other]) => other !== line) ?? []
  if (line.length <= most.line) task.warned = [...others, [url, line] as const].slice(-most.warned)
}
