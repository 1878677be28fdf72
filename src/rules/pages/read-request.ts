import { folded } from '#rules/asks/order-words'
import { replaceTags } from '#rules/html-tags'
import { lettersIn, plainly } from '#rules/pages/however-written'
import { isKey, isToken, readsAsWords } from '#rules/pages/site-words'
import { cut, oneLine, safely, textOf } from '#rules/text'

/** What a page wants to send. Forms, JSON, GraphQL and remote calls are unpacked alike: names with their values. */
export interface Sending {
  way: 'page' | 'request' | 'beacon' | 'socket'
  method: string
  url: string
  /** Where one address serves for everything: what is called there. */
  call: string
  /** What else is called with it. */
  alsoCalled?: readonly string[]
  /** Of GraphQL, with its text left out: only the name tells a question from an order. */
  isShort: boolean
  isQuery: boolean
  /** Of a page: it comes in a window of its own. */
  isWindow?: true
  /** A worker sends it, maybe long after its page has asked for it. */
  isByWorker?: true
  /** It comes in a part of the page. */
  isFrame?: true
  /** An answer has led it on from where its page has sent it. */
  isLedOn?: true
  /** Its page hears no answer, as of a picture or of what is only told. */
  isMute?: true
  /** Until it has come its page is neither drawn nor goes on. */
  isNeeded?: true
  /** Of a page: what stands behind the “#” of its address, which its scripts read. */
  mark?: string
  /** What is written in the files that go along, and behind so much that no page could have that to say. */
  files?: string
  /** A page, or a part of one, is to come back. */
  isMarkup?: true
  /** The browser itself asks whether a page may send something there. A page can ask so as well, and say anything by that. */
  isAhead?: true
  /** What its page has put into the headers, one in each line: “X-Dry-Run: 1” may be all that tells a question from an order. */
  besides?: string
  /** Of these, and of the cookies that were set since the press, what its site hasn't been told before: “X-Plan: gold”. */
  news?: readonly string[]
  /** All cookies that its page has set itself. */
  cookies?: readonly string[]
  values: [name: string, value: string][]
}

/** What isn't made yet, and tells what it would do. No page can send by a method with a blank. */
export const aPress = 'A PRESS'

export type Value = readonly [name: string, value: string]

const most = { body: 500_000, values: 3000, depth: 12, call: 80, calls: 50, answer: 500 }

/** However it was packed. */
export function unpack(
  way: Sending['way'],
  method: string,
  url: string,
  whole: string,
  headers: Readonly<Record<string, string>> = {},
): Sending {
  // Some put a number before each message, or a mark behind it.
  const body = whole.slice(0, most.body).replace(way === 'socket' ? /^\d+(?=[[{])|\x1e$/g : /^$/, '')
  const json = read(body) ?? linesOfJson(body)
  const parts = json === undefined && body.startsWith('--') ? partsOf(body) : undefined
  // Some sites read and order at one address by the same body, and only a header tells which.
  const callingHeaders = Object.entries(headers).filter(([name]) => calling.test(name))
  const packed: Sending['values'] = [...fieldsIn(new URL(url).search), ...callingHeaders]
  addBody(packed, body, json, parts)
  const values = withPlaces(packed)

  const files = (parts ?? []).flatMap(({ file, text }) => (file === undefined ? [] : text))
  if (whole.length > most.body) files.push(whole.slice(most.body))
  const besides = toldBesides(headers)
  const isMarkup = Object.entries(headers).some((pair) => wantsMarkup.test(pair.join(': ')))
  const isAhead = method === 'OPTIONS' && Object.keys(headers).some((name) => asksAhead.test(name))
  return {
    ...{ way, method, url, values },
    ...whatIsCalled(way, json, callingHeaders, values),
    ...(files.length > 0 && { files: files.join('\n') }),
    ...(isMarkup && { isMarkup }),
    ...(isAhead && { isAhead }),
    ...(besides.length > 0 && { besides: besides.sort().join('\n') }),
  }
}

/** Puts the names and values of a body behind those that are there. `json` and `parts`: what it was read as, if it is that. */
function addBody(values: Sending['values'], body: string, json: unknown, parts: readonly Part[] | undefined): void {
  if (json !== undefined) {
    addValue(values, '', json)
    // One name may stand there twice: we keep what is said last, and some sites what is said first.
    if (withoutBlanks(JSON.stringify(json)) !== withoutBlanks(body)) values.push(['', oneLine(body)])
  } else if (parts) for (const { name, text, file } of parts) addValue(values, name, file ?? text)
  else if (/^[^\s=]+=/.test(body) && !(/^[\w+/-]+=+$/.test(body) && plainly(body) !== body))
    for (const [name, value] of fieldsIn(body)) addValue(values, name, value)
  else if (body) addValue(values, '', body)
}

/** With all that is packed into it, down to `most.depth`. */
function addValue(values: Sending['values'], name: string, given: unknown, depth = 0): void {
  if (values.length >= most.values) return
  if (depth > most.depth) return void values.push([name, textOf(given && JSON.stringify(given))])
  // Some pack a text of JSON into another.
  const value = typeof given === 'string' ? plainly(given) : given
  const inner = typeof value === 'string' && /^\s*[[{]/.test(value) ? (read(value) ?? value) : value
  // And some a form.
  if (depth > 0 && typeof inner === 'string' && isForm.test(inner))
    for (const [own, one] of fieldsIn(inner)) addValue(values, own, one, depth + 1)
  else if (!inner || typeof inner !== 'object') values.push([name, textOf(value)])
  else {
    if (name) values.push([name, lettersIn(inner)])
    for (const [own, one] of Object.entries(inner)) {
      // Remote calls are numbered.
      const isNumbered = own === 'id' && 'jsonrpc' in inner
      // Of {"25": "euros"} the number says how many.
      if (/^\d+$/.test(own) && !Array.isArray(inner)) values.push([name, own])
      addValue(values, isNumbered ? 'request_id' : /^\d+$/.test(own) ? name : own, one, depth + 1)
    }
  }
}

type Call = Record<string, unknown> | null | undefined

/** What is called at an address that serves for everything: by a header, by the body, or else by a value. */
function whatIsCalled(
  way: Sending['way'],
  json: unknown,
  callingHeaders: readonly Value[],
  values: Sending['values'],
): Pick<Sending, 'call' | 'alsoCalled' | 'isShort' | 'isQuery'> {
  const all = (Array.isArray(json) ? json : [json]) as Call[]
  // Several may go at once: what changes something is what they are sent for.
  const main = all.find((one) => isMutation(word(one?.query))) ?? all[0]
  const query = withoutNotes(word(main?.query))
  const isGraph = /^(?:query|mutation|subscription|fragment|\{)/.test(query)
  const called =
    callingHeaders.map(([, value]) => value.replace(/^.*[/#]|"/g, '')).join(' and ') ||
    word(main?.operationName) ||
    (isGraph && (/^\w+\s+(\w+)/.exec(query)?.[1] ?? /\{\s*(\w+)/.exec(query)?.[1])) ||
    withoutPath(word(main?.jsonrpc && main.method)) ||
    (way === 'socket' && (word(main?.type ?? main?.event ?? main?.target) || wordsOf(json))) ||
    calledIn(values) ||
    storedIn(values)
  const nameOf = (one: Call) => word(one?.operationName) || word(one?.jsonrpc && one.method)
  const isAsked = (one: Call) => word(one?.query) !== '' && !isMutation(word(one?.query))
  const alsoCalled = all.flatMap((one) => (one === main || isAsked(one) ? [] : withoutPath(nameOf(one)) || []))
  return {
    call: called.length < most.call ? called : '',
    isShort: !isGraph && main?.operationName !== undefined,
    isQuery: isGraph ? !isMutation(query) : /Query$/.test(called),
    ...(alsoCalled.length > 0 && { alsoCalled: [...new Set(alsoCalled)].slice(0, most.calls) }),
  }
}

const withoutPath = (name: string) => name.replace(/^.*[./]/, '')

/** What its page has put into the headers, without what goes along by itself. */
const toldBesides = (headers: Readonly<Record<string, string>>): string[] =>
  Object.entries(headers).flatMap(([name, value]) =>
    ofBrowser.test(name) || isOrdinary(name, value)
      ? []
      : `${name.toLowerCase()}: ${isMoment(value) || (isKey(value) && isMadeUp(name, value)) ? '…' : value}`,
  )

const fieldsIn = (form: string) => [...new URLSearchParams(withPlainLetters(form))]

/** Old forms write “ü” as “%FC”. */
export const withPlainLetters = (text: string): string =>
  text.replace(/(?:%[\da-f]{2})+/gi, (signs) => {
    if (safely(() => decodeURIComponent(signs), '')) return signs
    return encodeURIComponent(
      fromOldLetters(Uint8Array.from(signs.match(/[^%]{2}/g)!, (pair) => Number.parseInt(pair, 16))),
    )
  })

/** Nobody knows the letters of whom they have asked, so all are told that make words. Western sites have hardly ever three of these in a row. */
export function fromOldLetters(bytes: Uint8Array): string {
  const readAs = (letters: string) => safely(() => new TextDecoder(letters, { fatal: true }).decode(bytes), '')
  const russian = bytes.length > 2 ? readAs('windows-1251') : ''
  if (/^\p{Lu}?\p{Ll}+$|^\p{Lu}+$/u.test(russian)) return russian
  const eastern = bytes.length > 3 ? ['gbk', 'big5', 'shift_jis', 'euc-jp', 'euc-kr'].map(readAs) : []
  const words = [...new Set(eastern)].filter((one) => /^[\p{Lo}\p{Lm}]+$/u.test(one))
  return words.join(' / ') || new TextDecoder('windows-1252').decode(bytes)
}

/** Several decimals in one list are a place on a map, whatever it is called: each by itself would look like a price. */
function withPlaces(values: Sending['values']): Sending['values'] {
  const all: Sending['values'] = []
  for (const [name, value] of values) {
    const last = all.at(-1)
    if (last?.[0] === name && isDecimal.test(value) && isDecimals.test(last[1])) last[1] += `, ${value}`
    else all.push([name, value])
  }
  return all
}
const isDecimal = /^-?\d{1,3}\.\d+$/
const isDecimals = /^-?\d{1,3}\.\d+(?:, -?\d{1,3}\.\d+)*$/

const isForm = /^[\w.[\]%-]+=[^&\s]*(?:&[\w.[\]%-]+=[^&\s]*)+$/

/** Of GraphQL: notes and the parts that it uses may stand before it. */
export const isMutation = (query: string): boolean => /(?:^|\})\s*mutation\b/.test(withoutNotes(query))
const withoutNotes = (query: string) => query.replace(/#.*$/gm, '').trim()

/** No page can set it. */
const asksAhead = /^access-control-request-method$/i
const wantsMarkup = /^(?:accept: .*text\/html|turbo-frame:|x-pjax:)/i
/** These go along by themselves, and no page can change them. */
const ofBrowser =
  /^(?:accept-encoding|access-control-request-(?:headers|method|private-network)|connection|content-length|cookie|dnt|host|origin|sec-(?:fetch-\w+|ch-[\w-]+|gpc|purpose|websocket-(?:key|version|extensions))|user-agent)$/i
/** As any page has them. A page may put words of its own there, or what it has just made of its address. */
const ordinary =
  /^(?:accept: (?:(?:\*|text|image|application)\/(?:\*|html|css|plain|javascript|event-stream|json|xml|xhtml\+xml|avif|jxl|webp|apng|png|svg\+xml|signed-exchange)(?:;[vq]=(?:b\d|[\d.]+))*(?:, ?|$))+|accept-language: (?:[a-z]{2}(?:-[a-z]{2})?(?:;q=[\d.]+)?(?:, ?|$))+|(?:cache-control|pragma): (?:no-cache|no-store|max-age=0)|upgrade-insecure-requests: 1|traceparent: [\da-f]{2}-[\da-f]{32}-[\da-f]{16}-[\da-f]{2})$/i
const isOrdinary = (name: string, value: string) =>
  ordinary.test(`${name}: ${value}`) && value.split('-').every((part) => plainly(part) === part)
const calling = /^(?!access-)(?:.*-)?(?:action|handler|server-id|operation-name|method-override|trigger-name)$/i
/** The value that says for what the address is used this time. */
const caller = /^(?:_?action|_?method|operation|op|cmd|do|meth|[\w-]*ajax|[\w-]*friendly_name)$/i
/** Several at once stand side by side. How the page itself was fetched is told along by some, and calls nothing. */
const calledIn = (values: Sending['values']) =>
  [...new Set(values.flatMap(([name, value]) => (caller.test(name) && isCalled.test(value) ? value : [])))].join(
    ' and ',
  )
const isCalled = /^(?!GET$).*\p{L}/u
/** A question or an order of GraphQL that its server knows by a number. */
const storedIn = (values: Sending['values']) =>
  values.some(([name]) => name === 'variables')
    ? (values.find(([name, value]) => /^(?:doc|document|query)_?id$/i.test(name) && isToken(value))?.[1] ?? '')
    : ''
const withoutBlanks = (text: string) => text.replace(/\s/g, '')
const word = (value: unknown) => (typeof value === 'string' ? value : '')
/** [null, "4", "room", "heartbeat", {}] */
const wordsOf = (message: unknown) =>
  Array.isArray(message) ? message.filter((one) => /^[a-z][a-z _.:-]*$/i.test(word(one))).join(' ') : ''

/** Some send several in one, each in a line of its own. */
function linesOfJson(body: string): unknown[] | undefined {
  const lines = /^\s*[[{].*\n\s*[[{]/.test(body) ? body.split('\n').filter((line) => line.trim()) : []
  const all = lines.map(read)
  return all.length > 1 && !all.includes(undefined) ? all : undefined
}

const read = (text: string): unknown => safely(() => JSON.parse(text), undefined)

interface Part {
  name: string
  text: string
  /** Of a file only its name matters. */
  file?: string
}

/** Most sites hear it without the marks around it as well: “name=plan”. */
function saidOf(head: string, name: string): string | undefined {
  const [, marked, plainly] = new RegExp(`[;\\s]${name}=(?:"([^"]*)"|([^;\\s]+))`, 'i').exec(head) ?? []
  return marked ?? plainly
}

/** A form with a part for each field, or several calls in one. What the page itself has written as a file, which is then called “blob”, is one like any other. */
function partsOf(body: string): Part[] {
  const [border = ''] = body.split(/\r?\n/, 1)
  const mark = border.replace(/^-+(?:WebKitFormBoundary|geckoformboundary)?/, '')
  const parts = body.split(border).flatMap((part): Part[] => {
    const [between = ''] = /\r?\n\r?\n/.exec(part) ?? []
    // Behind the last part a page may write whatever it likes.
    if (!between || part.startsWith('--')) return unnamed(part.replace(/^--/, ''))
    const end = part.indexOf(between)
    const head = part.slice(0, end)
    const text = part.slice(end + between.length).replace(/\r?\n$/, '')
    // Of several calls in one, each is a request by itself, and may hold others.
    if (!/^content-disposition:/im.test(head))
      return /^--/m.test(text) ? partsOf(text.replace(/^.*?(?=^--)/ms, '')) : text.split(/[\r\n]+/).flatMap(unnamed)
    const file = saidOf(head, 'filename')
    const isOwn = file === undefined || (file === 'blob' && read(text) !== undefined)
    const besides = usualHead.test(head.trim()) ? '' : oneLine(head)
    return [{ name: saidOf(head, 'name') ?? '', text, ...(!isOwn && { file }) }, ...unnamed(besides)]
  })
  return /^\w{16,}$/.test(mark) && !readsAsWords(mark) ? parts : [...parts, ...unnamed(mark)]
}
const unnamed = (text: string): Part[] => (text.trim() ? [{ name: '', text: text.trim() }] : [])

/** As browsers write it. All else may say more: a name may stand there twice, and a page can give what it sends as a file any type, such as “text/adopt-monthly”. */
const usualHead =
  /^content-disposition: *form-data; *name=(?:"[^"]*"|[^;\s]*)(?:; *filename=(?:"[^"]*"|[^;\s]*))?(?:\r?\ncontent-type: *(?:application\/(?:json|octet-stream|pdf|zip)|text\/(?:csv|html|plain)|image\/(?:gif|heic|jpeg|png|svg\+xml|webp)|audio\/(?:mpeg|mp4|ogg|wav|webm)|video\/(?:mp4|quicktime|webm)))?$/i

/** What an answer made of data says to people: its sentences, and no names or numbers of its own. */
export function sentencesIn(data: string): string {
  const found: string[] = []
  const look = (value: unknown) => {
    if (typeof value === 'string') {
      const text = oneLine(replaceTags(value, () => ' '))
      if (/\p{L}\S*\s+\S*\p{L}|\p{Lo}{4}/u.test(text)) found.push(text)
    } else if (value && typeof value === 'object') Object.values(value).forEach(look)
  }
  look(read(data))
  return cut([...new Set(found)].join('\n'), most.answer)
}

/** "poll" and "buy" may go the same way. Old web forms name the control that was pressed. */
const sort = /^(?:type|event|kind|method|topic|command|__eventtarget)$/i

/** Some pages vote with a picture that nobody sees: its address has something to say to their own site. */
export function isMerePicture(url: string, page: string): boolean {
  const { pathname, search, host } = new URL(url)
  const isNamed = /\.(?:png|jpe?g|gif|webp|avif|svg|ico)$/i.test(pathname)
  return !search || isNamed || !URL.canParse(page) || host !== new URL(page).host
}

/** The same thing said once more, whatever it holds this time. */
export function kindOf({ method, url, call, values }: Sending): string {
  const { host, pathname } = new URL(url)
  const isSort = (name: string, value: string) => sort.test(name) && /^(?:[a-z][\w.:$-]*|\d{1,3})$/i.test(value)
  const names = new Set(
    values.map(([name, value]) => (isSort(name, value) ? `${name}=${value.replace(/(?<=ctl)\d+/g, '0')}` : name)),
  )
  return [method, host + pathname.replace(/[^/]*\d[^/]*/g, '0'), call, ...[...names].sort()].join(' ')
}

/** Links that are made alike lead to things of one kind. Empty where it leads nowhere. */
export const kindOfLink = (href = ''): string =>
  /^https?:/.test(href) && URL.canParse(href) ? kindOf(unpack('page', 'GET', href, '')) : ''

/** But not an "annonce", nor a "presentation". */
const madeUp =
  /csrf|xsrf|authenticity_token|(?<!an|pro|[dr]e)nonce|idempoten|timestamp|request[_-]?id|trace[_-]?id|attempt|retr(?:y|ies)|(?<!re|con|ab|pre)sent_?at/i

/** Anew each time, such as the time itself. An account number is not, nor what is said in words, whatever it is called. */
export const isMadeUp = (name: string, value: string): boolean =>
  (madeUp.test(name) && !isSaid(value)) || isMoment(value)
/**
 * Now, as most messages tell it. Of “left_at” it matters whether there is one. A car may be parked until tonight, a contract go on until 2029, and the number of
 * an account be as long.
 */
export const isMoment = (value: string): boolean => {
  const away = Date.now() - Number(value) * (value.length === 10 ? 1000 : 1)
  return /^1\d{9}(?:\d{3})?$/.test(value) && away > -mostAhead && away < mostAgo
}
/** In milliseconds. Some tell when their page has come. */
const [mostAhead, mostAgo] = [60_000, 60 * 60 * 1000]
/** Not now, but the second in which something was done. */
export function isMomentOf(value: string, at: number): boolean {
  const then = Number(value) * (value.length === 10 ? 1000 : 1)
  return isMoment(value) && Math.abs(then - at) <= 1000 && Date.now() - then > 1000
}
/** But for "Thu Dec 31 2026 09:18:27". “csrf: END-MY-LEASE” is said as well, whatever it is called. */
const isSaid = (value: string): boolean =>
  /^(?!.*\d:\d\d).*\p{L}{2} .*\p{L}{2}/u.test(value) || (readsAsWords(value) && !/^(?:true|false|null)$/.test(value))

/** "__ASYNCPOST": so the kit that a site is made with calls what it tells itself, and nothing is turned on or off by that. */
export const isOfKit = (name: string): boolean => name.startsWith('__')

/** The same order: all that is in it, but for what is made up. “request_id: 4471” may be what somebody has asked for, and 4480 another one. */
export function contentOf({ method, url, values }: Sending): string {
  const said = ([name, value]: Value) =>
    isMoment(value) ? 'then' : madeUp.test(name) && isAnew(name, value) ? '' : value
  const own = values.map((pair) => `${pair[0]}=${said(pair)}`)
  // One piano and five picks have the same words and numbers as five pianos and one pick.
  return [method, url.replace(/[?#].*/, ''), ...own].join('\n')
}
const isAnew = (name: string, value: string) =>
  isKey(value) || /^0\.\d{6,}$/.test(value) || (/attempt|retr(?:y|ies)/i.test(name) && /^\d?$/.test(value))

/** Telephone numbers lose their blanks on the way, and texts get marks around them. */
export const letters = (text: string) => folded(text).replace(/[^\p{L}\p{N}]+/gu, '')

/** A short text stands in many a number by chance. Of one that is just being typed, its beginning may go first. */
export function holds({ values }: Sending, text: string, isTyping = false): boolean {
  const typed = letters(text)
  const isIn = (value: string) =>
    typed.length < 4 ? value === typed : value.includes(typed) || (isTyping && value !== '' && typed.startsWith(value))
  return typed !== '' && values.some(([, value]) => isIn(letters(value)))
}
