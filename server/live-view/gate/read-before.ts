import { holds, letters, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { unreadLine } from '#rules/pages/what-changed'
import { goesAlong, headersTold, inFull, linkAsRead, whatIsSent, withoutCode } from '#rules/pages/what-is-sent'
import { isAtOnce, isRecent } from './begun-by'
import type { Cause } from './causes'
import { leavesUnread } from './leaves-unread'

/**
 * What somebody has read as harmless in a page. The very same may be sent again unread, also with the next number, as of pages. No word says by
 * itself that anything is harmless.
 */
export interface ReadBefore {
  note(cause: Cause, it: Sending): void
  /**
   * `isOfChoice`: its address tells what was chosen on a page before, so that no site could have written it. `sentAt`: a busy computer may take seconds to read
   * what stands there by now, and its page has asked for it no later by that.
   */
  has(cause: Cause, it: Sending, isOfChoice?: boolean, sentAt?: number): boolean
  forget(): void
}

/** In letters: nobody has read the end of a longer one. */
const longestLink = 1000

export function openReadBefore(): ReadBefore {
  /** With the name of what was pressed. */
  const known = new Map<string, string>()
  const names = new Set<string>()
  /** By the place where they lie, the pictures that somebody has read there. */
  const pictures = new Map<string, Set<string>>()
  /** Cookies and headers that somebody has read. */
  const along = new Set<string>()
  /** The same with any numbers, and which these were, each in its place. */
  const alike = new Map<string, { times: number; places: Set<string>[] }>()
  /** “1” may turn on what “0” has left alone, and another button take two seats where one has only told that there is one. */
  const isNext = ({ label }: Cause, lines: readonly string[], at: number) => {
    const [, name = '', number = ''] = /^(.*: )(\d+)$/.exec(lines[at]!) ?? []
    const last = Number(number) > 1 ? known.get(lines.with(at, `${name}${Number(number) - 1}`).join('\n')) : undefined
    return last !== undefined && (last === label || /\d+/.exec(label)?.[0] === number)
  }
  /**
   * Where somebody has read two numbers, a third one only counts on: so much can be told by any number of letters. “step: 3” behind “step: 1” may take what
   * costs more.
   */
  const goesOn = (lines: readonly string[]) => {
    const { form, numbers } = inRows(lines)
    const read = alike.get(form)
    return (
      read !== undefined &&
      numbers.every((own, place) => {
        const known = read.places[place]!
        const longest = Math.max(...Array.from(known, (one) => one.length))
        return own.every(
          (number) => known.has(number) || (read.times > 1 && known.size > 1 && number.length <= longest + 1),
        )
      })
    )
  }
  return {
    note(cause, it) {
      if (whatIsSent(it, cause.page).includes(unreadLine)) return
      const lines = linesOf(cause, it)
      known.set(lines.join('\n'), cause.label)
      const { form, numbers } = inRows(lines)
      const { times = 0, places = [] } = alike.get(form) ?? {}
      alike.set(form, {
        times: times + 1,
        places: numbers.map((own, place) => new Set([...(places[place] ?? []), ...own])),
      })
      const [place, picture] = pictureIn(it)
      if (picture) pictures.set(place, (pictures.get(place) ?? new Set()).add(picture))
      for (const line of [...inFull(it, cause.page).slice(1), ...goesAlong(it)]) names.add(line).add(withoutCode(line))
      for (const line of [...headersTold(it), ...goesAlong(it)]) along.add(line)
    },
    has(cause, it, isOfChoice = false, sentAt = Date.now()) {
      const lines = linesOf(cause, it)
      return (
        it.isAhead === true ||
        leavesUnread(
          'what a page asks for as it comes',
          !isOfChoice && isPartOfPage(cause, it, sentAt, names, pictures),
        ) ||
        leavesUnread('what goes on counting', goesOnByItself(cause, it) && goesOn(lines)) ||
        leavesUnread(
          'the address of the link that was pressed',
          isItsLink(cause, it) && [...headersTold(it), ...goesAlong(it)].every((line) => along.has(line)),
        ) ||
        leavesUnread('what somebody has read there before', known.has(lines.join('\n'))) ||
        leavesUnread(
          'the next number behind the same button',
          // What a page tells by itself no button has begun.
          (it.method === 'GET' || !cause.isByPage) && lines.some((_, at) => isNext(cause, lines, at)),
        )
      )
    },
    forget() {
      known.clear()
      alike.clear()
      pictures.clear()
      names.clear()
      along.clear()
    },
  }
}

/** That of the page now, or of the one before. */
export function namesPlace({ page }: Pick<Cause, 'page'>, { values }: Sending, address: string): boolean {
  const places = [page.url, address].flatMap((url) => [bare(url), URL.canParse(url) ? new URL(url).pathname : url])
  return values.some(([, value]) => value !== '' && places.includes(bare(value)))
}

/** It only tells another site on which page somebody is, and its own hears no answer. */
export function isVisit({ filled, isTyping, page }: Cause, it: Sending, address: string): boolean {
  return (
    it.isMute === true &&
    it.way === 'beacon' &&
    siteOf(it.url) !== siteOf(page.url) &&
    namesPlace({ page }, it, address) &&
    !filled.some(([, text]) => holds(it, text, isTyping))
  )
}

/**
 * What a page asks for as it comes its site has written itself, and the page would have to wait for each reading. Nobody has pressed anything there, and
 * nothing goes along but keys: “end_contract” before one says what that does. Later that holds for pictures alone, which many show one after the other, and
 * only where somebody has read two that lie beside them.
 */
function isPartOfPage(
  { isByPage, page, arrivedAt = 0 }: Cause,
  it: Sending,
  sentAt: number,
  names: ReadonlySet<string>,
  pictures: ReadonlyMap<string, ReadonlySet<string>>,
): boolean {
  const [place, picture] = pictureIn(it)
  const isAsked = isRecent(arrivedAt, sentAt) || (picture !== '' && (pictures.get(place)?.size ?? 0) > 1)
  const along = isByPage && it.method === 'GET' && isAsked ? inFull(it, page).slice(1).map(withoutCode) : ['']
  return along.every((line) => line.endsWith(': …') && names.has(line))
}
function pictureIn({ url }: Sending): [place: string, picture: string] {
  const [, place = '', picture = ''] =
    /^(.*\/)([^/]+\.(?:svg|png|jpe?g|gif|webp|avif))$/.exec(url.replace(/[?#].*/s, '')) ?? []
  return [place, picture]
}

/** Other sites don't know who comes, and may go on counting how a page is read, as it may go on fetching what it shows. */
const goesOnByItself = ({ isByPage, page, at }: Cause, it: Sending) =>
  isByPage === true ? it.method === 'GET' : !isAtOnce(at) && !['', siteOf(it.url)].includes(siteOf(page.url))
/** Who records how a mouse goes sends a row for each moment, now three of them and now ten. Each place has all numbers that stand there. */
function inRows(lines: readonly string[]): { form: string; numbers: string[][] } {
  const rows = new Map<string, string[][]>()
  for (const line of lines) {
    const form = withoutNumbers(line)
    const all = rows.get(form) ?? []
    for (const [place, number] of numbersIn(line).entries()) all[place] = [...(all[place] ?? []), number]
    rows.set(form, all)
  }
  return { form: [...rows.keys()].join('\n'), numbers: [...rows.values()].flat() }
}
/** “0” may be none. */
const numbersIn = (line: string) => line.match(/\d+/g) ?? []
const withoutNumbers = (lines: string) => lines.replace(/(?<!\d)0+(?!\d)/g, 'no').replace(/\d+/g, '0')

const bare = (url: string) => url.replace(/[?#].*/s, '')

/** The address of a link was read with it. */
export function isItsLink({ page, label }: Cause, it: Sending): boolean {
  const link = page.elements?.find(({ text, href = '' }) => text === label && /^https?:/.test(href))
  const [address, own] = [it.url, link?.href].map((url) => url?.replace(/#.*/s, ''))
  const isWhole = own !== undefined && linkAsRead(own).length < longestLink
  return it.method === 'GET' && address === own && isWhole
}

/** As whoever reads it is told. What is looked up as one types is the beginning of one text. */
function linesOf(cause: Cause, it: Sending): string[] {
  const { filled, isTyping, page } = cause
  const typed = letters(filled.at(-1)?.[1] ?? '')
  const all = [...inFull(it, page), ...goesAlong(it)]
  const lines = goesOnByItself(cause, it) ? all.map(withoutCode) : all
  const begun = lines.map((line) => letters(valueIn(line))).filter((value) => isTyping && typed.startsWith(value))
  // “Ja” may be a yes beside “Jazz”.
  const soFar = begun.toSorted((one, other) => other.length - one.length)[0]
  return lines.map((line) => (soFar && letters(valueIn(line)) === soFar ? line.replace(valueIn(line), typed) : line))
}
const valueIn = (line: string) => line.replace(/^[^:]*: /, '')
