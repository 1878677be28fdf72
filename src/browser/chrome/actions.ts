/**
 * What can be done in the user's own Chrome: for each action what goes there, what comes back, and what has to be right
 * before anything is sent. Nothing is imported here, since the extension is built from the same table.
 */

/** Why the user's Chrome did not do something. Sentences for people are made from the code, never from the detail. */
export class ChromeError extends Error {
  override name = 'ChromeError'
  readonly mcDetail: string
  /** The user is to allow it first: this names the question. */
  approvalId?: string
  /** Where the tab was after an action that has not answered. */
  reconciledTab?: { id: number; url: string; title: string }

  constructor(
    readonly mcCode: string,
    detail = mcCode,
    message = detail,
  ) {
    super(message)
    this.mcDetail = detail
  }
}

/** Gives what is right, and nothing for all else: either side may be of another version, or somebody else. */
export type Reader<Value> = (value: unknown) => Value | undefined
type Fields = Record<string, Reader<unknown>>
export type ReadOf<Shape extends Fields> = {
  [Name in keyof Shape]?: Shape[Name] extends Reader<infer Value> ? Value : never
}

const text: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)
const flag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)
const number: Reader<number> = (value) => (Number.isFinite(value) ? (value as number) : undefined)
const anything: Reader<unknown> = (value) => value
const tabNumber: Reader<number> = (value) => (isTab(value) ? value : undefined)
const address: Reader<string> = (value) => (isWeb(value) ? value : undefined)
/** Also as digits in a text. */
const place: Reader<number> = (value) => (isPlace(value) ? Number(value) : undefined)

function record<Shape extends Fields>(shape: Shape): Reader<ReadOf<Shape>> {
  return (value) => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined
    const read: Record<string, unknown> = { ...value }
    for (const [name, reader] of Object.entries(shape)) {
      const good = name in read ? reader(read[name]) : undefined
      if (good === undefined) delete read[name]
      else read[name] = good
    }
    return read as ReadOf<Shape>
  }
}

function listOf<Item>(reader: Reader<Item>): Reader<Item[]> {
  return (value) =>
    Array.isArray(value) ? value.map(reader).filter((item): item is Awaited<Item> => item !== undefined) : undefined
}

/** Where in a page: a point of it, as the last reading of the page had it, else a CSS selector, else words that stand there. */
export interface Target {
  x?: number
  y?: number
  selector?: string
  text?: string
}

const isTab = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0
const isWeb = (value: unknown): value is string => typeof value === 'string' && /^https?:\/\//i.test(value)
const isPlace = (value: unknown) =>
  (typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')) && Number.isFinite(Number(value))

function isLocated(target: Target | null | undefined): boolean {
  const { x, y, selector, text } = target ?? {}
  return (isPlace(x) && isPlace(y)) || typeof selector === 'string' || typeof text === 'string'
}

function insist(isRight: boolean, code: string, detail: string): void {
  if (!isRight) throw new ChromeError(code, detail)
}

function tabOf(tabId: number): { tabId: number } {
  insist(isTab(tabId), 'bad_tab', 'A tab number is needed for that action.')
  return { tabId }
}

function webOf(url: string): { url: string } {
  insist(isWeb(url), 'bad_url', 'That address needs to be a public http(s) page.')
  return { url }
}

function placeOf(target: Target, detail = 'That action needs x/y, a selector, or visible text.'): Target {
  insist(isLocated(target), 'bad_target', detail)
  const { x, y, selector, text } = target
  return { x, y, selector, text }
}

function tabsOf(tabIds: number[], detail: string): { tabIds: number[] } {
  insist(Array.isArray(tabIds) && tabIds.length > 0, 'bad_tab', detail)
  return { tabIds }
}

function stepsOf(steps: BatchStep[], detail: string): { steps: BatchStep[] } {
  insist(Array.isArray(steps) && steps.length > 0, 'bad_batch', detail)
  return { steps }
}

/** The extension holds the same limit. */
export const MAX_TYPE_TEXT19 = 100_000

const tab = record({ id: tabNumber, tabId: tabNumber, url: text, title: text })
const opened = record({ id: tabNumber, url: text, finalUrl: text, verified: flag, complete: flag })
const failed = record({ url: text, error: text, detail: text })
const element = record({
  ...{ tag: text, text, role: text, ariaLabel: text, placeholder: text, href: text, type: text, value: text },
  ...{ form: text, looks: text, count: text, fill: text },
  ...{ x: number, y: number, w: number, h: number, disabled: flag, labelTruncated: flag, valueTruncated: flag },
})
const walls = record({ password: flag, login: flag, captcha: flag, payment: flag })
const viewport = record({ w: number, h: number })
const seen = { image: text, w: number, h: number }
const pressed = record({ x: number, y: number, w: number, h: number })
const part = record({
  ...{ ...seen, pressed },
  above: listOf(record({ ...seen, pressed, only: record({ from: number, to: number }) })),
})
const batchStep = record({ action: text, params: anything })
const target = { x: place, y: place, selector: text, text }
const held = record({ id: number, label: text, question: text, kind: text, before: text, declined: text })
const sent = record({ id: number, question: text, status: anything, isTaken: flag })
const stayed = record({ id: number, label: text })
const saved = record({ name: text, url: text, at: number })
const inTab = { tabId: tabNumber }
const steps = listOf(batchStep)

export type ChromeTab = NonNullable<ReturnType<typeof tab>>
export type OpenedTab = NonNullable<ReturnType<typeof opened>>
export type FailedTab = NonNullable<ReturnType<typeof failed>>
export type BatchStep = NonNullable<ReturnType<typeof batchStep>>

/** What most actions tell: where the tab is now, and whether the page has changed as it should have. */
const moved = { url: text, verified: flag }
const batchEnd = { completed: anything, batchId: anything, remaining: steps, results: listOf(anything) }
const log = { takes: { ...inTab, since: number, limit: number }, gives: { entries: listOf(anything), url: text } }

interface Row<Takes extends Fields, Gives extends Fields, Given extends unknown[]> {
  /** What the message may hold. */
  takes: Takes
  /** What of the answer is read. */
  gives: Gives
  /** Makes the message of what a caller has given, or throws. */
  ask: (...given: Given) => ReadOf<Takes>
}

function row<Takes extends Fields, Gives extends Fields, Given extends unknown[]>(
  takes: Takes,
  gives: Gives,
  ask: (...given: Given) => ReadOf<Takes>,
): Row<Takes, Gives, Given> {
  return { takes, gives, ask }
}

const nothing = () => ({})
const inThatTab = (tabId: number) => tabOf(tabId)
const atTarget = (tabId: number, where: Target) => ({ ...tabOf(tabId), ...placeOf(where) })
const inLog = (tabId: number, { since, limit }: { since?: number; limit?: number } = {}) => ({
  ...tabOf(tabId),
  ...{ since, limit },
})

/** Tabs, then reading, then acting, then many at once. */
export const actions = {
  getStatus: row(
    {},
    {
      status: record({
        ...{ connected: flag, paused: flag, connectedOrigin: text, connectedAt: anything, lastTabId: number },
        // Older extensions tell it here.
        ...{ extensionId: text, version: text },
      }),
      ...{ extensionId: text, version: text },
    },
    nothing,
  ),
  getCurrentTab: row({}, { tab, id: tabNumber, url: text, title: text }, nothing),
  listTabs: row({}, { tabs: listOf(tab) }, nothing),
  openTab: row({ url: address }, { tab, complete: flag, finalUrl: text, verified: flag }, (url: string) => webOf(url)),
  openTabs: row({ urls: listOf(address) }, { tabs: listOf(opened), failed: listOf(failed) }, (urls: string[]) => {
    const given = (Array.isArray(urls) ? urls : []).map((url) => String(url).trim()).filter(isWeb)
    insist(given.length > 0, 'bad_url', 'openTabs needs at least one public http(s) address.')
    return { urls: given.slice(0, 10) }
  }),
  navigate: row(
    { ...inTab, url: address },
    { complete: flag, verified: flag, landedUrl: text, finalUrl: text, tab },
    (tabId: number, url: string) => ({ ...tabOf(tabId), ...webOf(url) }),
  ),
  goBack: row(inTab, { ...moved, tab }, inThatTab),
  goForward: row(inTab, { ...moved, tab }, inThatTab),
  duplicateTab: row(inTab, { tab, url: text }, inThatTab),
  closeTab: row(inTab, {}, inThatTab),
  /** A tab that the user had open. The extension lets it be used only when the user has said so there. */
  pointTab: row(inTab, {}, inThatTab),
  listWindows: row({}, { windows: listOf(anything) }, nothing),
  groupTabs: row({ tabIds: listOf(tabNumber), title: text }, {}, (tabIds: number[], title?: string) => ({
    ...tabsOf(tabIds, 'Group needs at least one tab ID.'),
    title,
  })),
  /** The tabs are the user's alone again. */
  ungroupTabs: row({ tabIds: listOf(tabNumber) }, {}, (tabIds: number[]) =>
    tabsOf(tabIds, 'Ungroup needs at least one tab ID.'),
  ),

  readText: row(
    { ...inTab, maxChars: number, maxElements: number, includeText: flag, includeFrames: flag },
    {
      ...{ url: text, title: text, text, textTruncated: flag, textChars: number, snapshotVersion: number },
      status: number,
      ...{ elements: listOf(element), totalElements: number, elementsTruncated: flag, viewport, walls },
      ...{ headings: listOf(anything), links: listOf(anything), linksTruncated: flag, images: listOf(anything) },
      ...{ tables: listOf(anything), forms: listOf(anything), frames: listOf(anything), meta: anything },
      userAt: number,
      shown: listOf(record({ url: text, lines: listOf(text) })),
    },
    (tabId: number, { maxChars, maxElements, includeText, includeFrames }: ReadOptions = {}) => ({
      ...tabOf(tabId),
      ...{ maxChars, maxElements, includeText, includeFrames },
    }),
  ),
  state: row(
    inTab,
    {
      ...{ url: text, readyState: text, scroll: anything, focused: anything },
      ...{ formDirty: flag, media: anything, snapshotVersion: number },
      ...{ held: listOf(held), sent: listOf(sent), stayed, hasSaidMore: flag, rests: flag, saved: listOf(saved) },
    },
    inThatTab,
  ),
  findInPage: row(
    { ...inTab, query: text, matchIndex: number },
    { matches: number, matchIndex: number, context: text, x: number, y: number, url: text },
    (tabId: number, asked: { query?: string; text?: string; matchIndex?: number }) => {
      const query = asked?.query ?? asked?.text
      const { tabId: id } = tabOf(tabId)
      insist(typeof query === 'string', 'bad_text', 'Find needs text to search for.')
      return { tabId: id, query, matchIndex: asked.matchIndex }
    },
  ),
  readFrames: row(
    { ...inTab, maxChars: number },
    { frames: listOf(anything) },
    (tabId: number, { maxChars }: { maxChars?: number } = {}) => ({ ...tabOf(tabId), maxChars }),
  ),
  screenshot: row(
    {
      ...{ ...inTab, maxWidth: number, quality: number, fullPage: flag, raw: flag, held: number, isAnew: flag },
      clip: record({ x: number, y: number, width: number, height: number }),
    },
    {
      ...{ dataUrl: text, blank: flag, verified: flag, quality: number, format: text, fullPage: flag, clipped: flag },
      ...{ method: text, not_scriptable: flag, note: text, textFallback: text, url: text },
      part: part,
    },
    (tabId: number, { maxWidth, quality, fullPage, clip, raw, held, isAnew }: ShotOptions = {}) => ({
      ...tabOf(tabId),
      ...{ maxWidth, quality, fullPage, clip, raw, ...(held !== undefined && { held }), ...(isAnew && { isAnew }) },
    }),
  ),
  console: row(log.takes, log.gives, inLog),
  network: row(log.takes, log.gives, inLog),
  cookies: row(
    { ...inTab, action: text, name: text, value: text, url: text, domain: text },
    { cookies: anything, count: number, url: text },
    (tabId: number, { action = 'list', name, value, url, domain }: CookieOptions = {}) => ({
      ...tabOf(tabId),
      ...{ action, name, value, url, domain },
    }),
  ),
  evaluate: row({ ...inTab, expression: text }, { result: anything, ...moved }, (tabId: number, expression: string) => {
    const { tabId: id } = tabOf(tabId)
    const isCode = typeof expression === 'string' && expression.trim() !== ''
    insist(isCode, 'bad_text', 'Evaluate needs an expression to run in the page.')
    return { tabId: id, expression }
  }),

  /** Before each thing that a task does: what the page wants to send from then on waits for `answerHeld`. */
  holdBack: row(
    {
      ...{ ...inTab, ...target, kind: text, label: text, order: text, filled: listOf(listOf(text)), reads: flag },
      ...{ isTyping: flag, isListed: flag, isScrolled: flag },
    },
    {},
    (tabId: number, where: Target, press: Press) => {
      const { x, y, selector, text } = where
      return { ...tabOf(tabId), ...{ x, y, selector, text }, ...press }
    },
  ),
  /** A task reads there. What the page does by itself waits as well, until the user comes to it. */
  attend: row({ ...inTab, order: text, mayRest: flag }, {}, (tabId: number, order: string, mayRest?: boolean) => ({
    ...tabOf(tabId),
    ...{ order, mayRest },
  })),
  answerHeld: row(
    { ...inTab, held: number, say: text },
    { came: text },
    (tabId: number, held: number, say: string) => ({
      ...tabOf(tabId),
      ...{ held, say },
    }),
  ),
  click: row({ ...inTab, ...target }, moved, (tabId: number, where: Target) => ({
    ...tabOf(tabId),
    ...placeOf(where, 'Click needs x/y, a selector, or visible text.'),
  })),
  hover: row({ ...inTab, ...target }, moved, atTarget),
  doubleClick: row({ ...inTab, ...target }, moved, atTarget),
  rightClick: row({ ...inTab, ...target }, moved, atTarget),
  /** `text` is what to type, so a field that is named by words alone is the one that has the keys. */
  type: row(
    { ...inTab, text, x: place, y: place, selector: text, clearFirst: flag, replaces: flag },
    { ...moved, value: text },
    (tabId: number, where: Target & { clearFirst?: boolean; replaces?: boolean }, words: string) => {
      const { tabId: id } = tabOf(tabId)
      insist(typeof words === 'string' && words !== '', 'bad_text', 'Type needs text to type.')
      const isShort = words.length <= MAX_TYPE_TEXT19
      insist(isShort, 'text_too_long', `Type accepts at most ${MAX_TYPE_TEXT19} characters at once.`)
      const { x, y, selector } = placeOf(where, 'Type needs x/y, a selector, or visible text for the field.')
      return {
        tabId: id,
        text: words,
        x,
        y,
        selector,
        clearFirst: Boolean(where.clearFirst),
        ...(where.replaces && { replaces: true }),
      }
    },
  ),
  fill: row(
    { ...inTab, ...target, value: text },
    { ...moved, value: text },
    (tabId: number, where: Target | string, value: string) => {
      const field = typeof where === 'string' ? { selector: where } : where
      const located = {
        ...tabOf(tabId),
        ...placeOf(field, 'Fill needs a selector, visible text, or x/y for the field.'),
      }
      insist(typeof value === 'string', 'bad_text', 'Fill needs a value.')
      return { ...located, value }
    },
  ),
  /** Without a place it is the page's only form. */
  submit: row({ ...inTab, ...target }, { url: text }, (tabId: number, where: Target & { form?: unknown }) => {
    const { tabId: id } = tabOf(tabId)
    if (!isLocated(where) && where?.form) return { tabId: id }
    return { tabId: id, ...placeOf(where, 'Submit needs x/y, a selector, visible text, or a form.') }
  }),
  scroll: row(
    { ...inTab, x: place, y: place, top: place, selector: text, dy: place, dx: place },
    { ...moved, scrollY: number },
    (tabId: number, { x, y, top, selector, dy, dx }: ScrollOptions = {}) => ({
      ...tabOf(tabId),
      ...{ x, y, top, selector, dy, dx },
    }),
  ),
  drag: row(
    { ...inTab, ...target, toX: place, toY: place },
    moved,
    (tabId: number, where: Target, toX: number, toY: number) => {
      const located = atTarget(tabId, where)
      insist(isPlace(toX) && isPlace(toY), 'bad_target', 'Drag needs a destination x/y.')
      return { ...located, toX: Number(toX), toY: Number(toY) }
    },
  ),
  dropFile: row(
    { ...inTab, ...target, name: text, type: text, base64: text },
    {},
    (tabId: number, where: Target, file: { name: string; type?: string; base64: string }) => {
      const located = atTarget(tabId, where)
      const isWhole = Boolean(file?.name) && typeof file.base64 === 'string'
      insist(isWhole, 'bad_drop', 'Dropping a file needs a file name and its contents.')
      return { ...located, name: file.name, type: file.type, base64: file.base64 }
    },
  ),
  selectOption: row({ ...inTab, ...target, option: text }, moved, (tabId: number, where: Target, option: string) => {
    const located = atTarget(tabId, where)
    insist(typeof option === 'string' && option !== '', 'bad_text', 'Select needs an option label or value.')
    return { ...located, option }
  }),
  toggle: row({ ...inTab, ...target, checked: flag }, moved, (tabId: number, where: Target, checked?: boolean) => ({
    ...atTarget(tabId, where),
    ...(typeof checked === 'boolean' && { checked }),
  })),
  key: row(
    { ...inTab, ...target, key: text, modifiers: record({}) },
    moved,
    (tabId: number, key: string, { modifiers = {}, target: where }: KeyOptions = {}) => {
      const { tabId: id } = tabOf(tabId)
      const isKey = typeof key === 'string' && key !== ''
      insist(isKey, 'bad_text', 'Key needs a key name (Enter, Tab, Escape, a letter, …).')
      return { tabId: id, key, modifiers, ...(where && placeOf(where)) }
    },
  ),
  waitFor: row(
    { ...inTab, selector: text, text, timeoutMs: number },
    { found: flag, url: text },
    (tabId: number, { selector, text: words, timeoutMs }: { selector?: string; text?: string; timeoutMs?: number }) => {
      const { tabId: id } = tabOf(tabId)
      const isNamed = typeof selector === 'string' || typeof words === 'string'
      insist(isNamed, 'bad_target', 'Wait needs a selector or visible text to wait for.')
      return { tabId: id, selector, text: words, timeoutMs }
    },
  ),

  batch: row(
    { steps, parallel: flag, stopOnError: flag },
    batchEnd,
    (given: BatchStep[], { parallel, stopOnError }: { parallel?: boolean; stopOnError?: boolean } = {}) => ({
      ...stepsOf(given, 'Batch needs a non-empty steps array.'),
      ...{ parallel, stopOnError },
    }),
  ),
  resumeBatch: row({ batchId: anything, steps }, batchEnd, (batchId: unknown, given: BatchStep[]) => ({
    batchId,
    ...stepsOf(given, 'Resume needs the remaining steps array.'),
  })),
  /** Without one, whatever is under way. */
  /** What is under way there ends, and nobody works in that tab any more. */
  cancelTask: row({ taskId: anything, ...inTab }, {}, (taskId?: string | null, tabId?: number) => ({
    ...{ taskId: taskId ?? null, tabId },
  })),

  // These go through the lasting connection alone.
  startStream: row(
    { ...inTab, fps: number, quality: number, maxWidth: number },
    { fps: number },
    (tabId: number, { fps, quality, maxWidth }: { fps?: number; quality?: number; maxWidth?: number } = {}) => ({
      ...tabOf(tabId),
      ...{ fps, quality, maxWidth },
    }),
  ),
  stopStream: row(inTab, {}, inThatTab),
  pauseStream: row(inTab, { paused: flag }, inThatTab),
  resumeStream: row(inTab, { paused: flag }, inThatTab),
}

interface Press {
  kind?: string
  label?: string
  isTyping?: boolean
  /** What was chosen in a list, which may do it at once. */
  isListed?: boolean
  isScrolled?: boolean
  order?: string
  filled: string[][]
  /** Somebody is there who can tell a mere look-up from what does something, so nothing comes of a press before they have. */
  reads?: boolean
}
interface ReadOptions {
  /** 20,000 without it, 200,000 at most. */
  maxChars?: number
  maxElements?: number
  includeText?: boolean
  includeFrames?: boolean
}
interface ShotOptions {
  maxWidth?: number
  /** 0 to 1. */
  quality?: number
  fullPage?: boolean
  clip?: { x?: number; y?: number; width?: number; height?: number }
  raw?: boolean
  /** The part of the page that this question is about, as it was or will be pressed. */
  held?: number
  /** As it stands by now, and not as it was pressed. */
  isAnew?: boolean
}
interface CookieOptions {
  action?: 'list' | 'set' | 'clear' | 'remove'
  name?: string
  value?: string
  url?: string
  domain?: string
}
/** `dy` and `dx` go on from where the page is; `x`, `y` and `top` are places in it; `selector` is brought into view. */
interface ScrollOptions {
  x?: number
  y?: number
  top?: number
  selector?: string
  dy?: number
  dx?: number
}
interface KeyOptions {
  modifiers?: object
  target?: Target
}

export type Actions = typeof actions
export type ActionName = keyof Actions
export type ParamsOf<Name extends ActionName> = ReadOf<Actions[Name]['takes']>
export type AnswerOf<Name extends ActionName> = ReadOf<Actions[Name]['gives']> & { ok: true }

/** These mean a place in the page as it was read, and are refused when it has changed since. */
export const STALE_SENSITIVE110: ReadonlySet<string> = new Set<ActionName>([
  ...(['click', 'type', 'fill', 'submit', 'selectOption', 'toggle'] as const),
  ...(['hover', 'doubleClick', 'rightClick', 'drag'] as const),
])

export const streamActions: ReadonlySet<string> = new Set<ActionName>([
  ...(['startStream', 'stopStream', 'pauseStream', 'resumeStream'] as const),
])

export const isAction = (name: string): name is ActionName => Object.hasOwn(actions, name)

/** What the extension was sent. */
export function readParams<Name extends ActionName>(name: Name, params: unknown): ParamsOf<Name> {
  return (record(actions[name].takes as Fields)(params) ?? {}) as ParamsOf<Name>
}

/** What the extension has answered: as it came, but for what can't be what it says. */
export function readAnswer<Name extends ActionName>(name: Name, answer: object): AnswerOf<Name> {
  return record(actions[name].gives as Fields)(answer) as AnswerOf<Name>
}
