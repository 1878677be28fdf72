import { holds, kindOf, letters, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { unreadLine } from '#rules/pages/what-changed'
import { goesAlong, headersTold, inFull, linkAsRead, whatIsSent, withoutCode } from '#rules/pages/what-is-sent'
import { isAtOnce, isRecent } from './begun-by'
import type { Cause } from './causes'
import { leavesUnread } from './leaves-unread'
import { type NextNumber, openNextNumber } from './next-number'

/**
 * What a model has read as harmless in a page. The very same may be sent again unread, and so may the next number of a list. Nothing counts as harmless by its
 * words alone.
 */
export interface ReadBefore {
  /** `isInRow`: whoever has read it was told so (`goesThrough`). */
  note(cause: Cause, it: Sending, isInRow?: boolean): void
  /**
   * `isOfChoice`: its address may tell what was chosen on a page before, so its site can't have written it beforehand. `sentAt`: when the page has sent it. On
   * a busy computer, seconds may have gone by since.
   */
  has(cause: Cause, it: Sending, isOfChoice?: boolean, sentAt?: number): boolean
  /** It opens the link that was pressed, whose address was read with it. */
  isOfLink(cause: Cause, it: Sending): boolean
  /**
   * The page goes through a row by itself, as through photos: these differ by their numbers, or by the names of pictures in one folder. Soon nobody will read the
   * next ones.
   */
  goesThrough(cause: Cause, all: readonly Sending[]): boolean
  /** What that press will send if it goes on as before. Whoever reads it has to be told of that. */
  nextOf: NextNumber['after']
  /** The user has ordered something by this. So another one of its kind may be a second order, whatever it did before. */
  agree(it: Sending): void
  forget(): void
}

/** In letters. A longer address is cut before a model reads it. */
const longestLink = 1000

export function openReadBefore(): ReadBefore {
  /** Each request as it was read, with its kind. */
  const known = new Map<string, string>()
  const nextNumber = openNextNumber()
  const names = new Set<string>()
  /** The folders of pictures that were read. */
  const pictures = new Set<string>()
  /** Cookies and headers that were read. */
  const along = new Set<string>()
  /** Each request without its numbers, and which numbers were read in each place. */
  const alike = new Map<string, Set<string>[]>()
  /** The folders and forms of which a reader has heard that the page goes through them by itself. */
  const rows = new Set<string>()
  /**
   * Only its numbers are new. Where two different ones were read in a place, and a reader has heard that more come, a third one only counts on. Else it may
   * choose something else: “step: 3” after “step: 1” may cost more.
   */
  const goesOn = (lines: readonly string[]) => {
    const { form, numbers } = inRows(lines)
    const read = alike.get(form)
    return (
      read !== undefined &&
      numbers.every((own, place) => {
        const known = read[place]!
        const longest = Math.max(...Array.from(known, (one) => one.length))
        return own.every(
          (number) => known.has(number) || (rows.has(form) && known.size > 1 && number.length <= longest + 1),
        )
      })
    )
  }
  const isOfLink = (cause: Cause, it: Sending) =>
    leavesUnread(
      'the address of the link that was pressed',
      isItsLink(cause, it) && [...headersTold(it), ...goesAlong(it)].every((line) => along.has(line)),
    )
  return {
    isOfLink,
    note(cause, it, isInRow = false) {
      if (whatIsSent(it, cause.page).includes(unreadLine)) return
      const lines = linesOf(cause, it)
      known.set(lines.join('\n'), kindOf(it))
      nextNumber.note(cause, lines)
      const { form, numbers } = inRows(lines)
      const places = alike.get(form) ?? []
      alike.set(
        form,
        numbers.map((own, place) => new Set([...(places[place] ?? []), ...own])),
      )
      const [place, picture] = pictureIn(it)
      if (isInRow) rows.add(place).add(form)
      if (picture) pictures.add(place)
      for (const line of [...inFull(it, cause.page).slice(1), ...goesAlong(it)]) names.add(line).add(withoutCode(line))
      for (const line of [...headersTold(it), ...goesAlong(it)]) along.add(line)
    },
    has(cause, it, isOfChoice = false, sentAt = Date.now()) {
      const lines = linesOf(cause, it)
      return (
        it.isAhead === true ||
        leavesUnread('what a page asks for as it comes', !isOfChoice && isPartOfPage(cause, it, sentAt, names, rows)) ||
        leavesUnread('what goes on counting', goesOnByItself(cause, it) && goesOn(lines)) ||
        isOfLink(cause, it) ||
        leavesUnread('what somebody has read there before', known.has(lines.join('\n'))) ||
        leavesUnread(
          'the next number behind the same button',
          nextNumber.after(cause).some((next) => next.join('\n') === lines.join('\n')),
        )
      )
    },
    goesThrough(cause, sent) {
      const news = new Map(sent.map((it) => [linesOf(cause, it).join('\n'), it]))
      for (const lines of known.keys()) news.delete(lines)
      const all = Array.from(news, ([lines, it]) => pictureIn(it)[0] || inRows(lines.split('\n')).form)
      return all.some((row, at) => pictures.has(row) || alike.has(row) || all.indexOf(row) < at)
    },
    nextOf: nextNumber.after,
    agree(it) {
      const ordered = kindOf(it)
      for (const [lines, kind] of known) if (kind === ordered) known.delete(lines)
    },
    forget() {
      known.clear()
      nextNumber.forget()
      alike.clear()
      pictures.clear()
      rows.clear()
      names.clear()
      along.clear()
    },
  }
}

/** It names the address of the page, or of the one before. */
export function namesPlace({ page }: Pick<Cause, 'page'>, { values }: Sending, address: string): boolean {
  const places = [page.url, address].flatMap((url) => [bare(url), URL.canParse(url) ? new URL(url).pathname : url])
  return values.some(([, value]) => value !== '' && places.includes(bare(value)))
}

/** It only tells another site on which page somebody is, as those do who count visits. The page gets no answer. */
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
 * A page fetches its parts while it loads, and would have to wait for each to be read. Its site has written these addresses itself, before anything was pressed
 * there. So they may leave if nothing goes along but keys whose names were read: “end_contract: …” would say what it does. Later this holds only for pictures
 * of a folder whose reader has heard that more of them come.
 */
function isPartOfPage(
  { isByPage, page, arrivedAt = 0 }: Cause,
  it: Sending,
  sentAt: number,
  names: ReadonlySet<string>,
  rows: ReadonlySet<string>,
): boolean {
  const [place, picture] = pictureIn(it)
  const isAsked = isRecent(arrivedAt, sentAt) || (picture !== '' && rows.has(place))
  const along = isByPage && it.method === 'GET' && isAsked ? inFull(it, page).slice(1).map(withoutCode) : ['']
  return along.every((line) => line.endsWith(': …') && names.has(line))
}
function pictureIn({ url }: Sending): [place: string, picture: string] {
  const [, place = '', picture = ''] =
    /^(.*\/)([^/]+\.(?:svg|png|jpe?g|gif|webp|avif))$/.exec(url.replace(/[?#].*/s, '')) ?? []
  return [place, picture]
}

/** The page goes on by itself, long after a press: it fetches what it shows, or another site counts how far somebody reads. */
const goesOnByItself = ({ isByPage, page, at }: Cause, it: Sending) =>
  isByPage === true ? it.method === 'GET' : !isAtOnce(at) && !['', siteOf(it.url)].includes(siteOf(page.url))
/**
 * Lines that differ only in their numbers become one, with all numbers that stood in each place. A record of the mouse has one line for each moment, now three
 * and now ten.
 */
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
/** “0” may mean “none”, so it isn't taken for a number like any other. */
const numbersIn = (line: string) => line.match(/\d+/g) ?? []
const withoutNumbers = (lines: string) => lines.replace(/(?<!\d)0+(?!\d)/g, 'no').replace(/\d+/g, '0')

const bare = (url: string) => url.replace(/[?#].*/s, '')

/** It opens the address of the link that was pressed, which a model has read with the link. */
export function isItsLink({ page, label }: Cause, it: Sending): boolean {
  const link = page.elements?.find(({ text, href = '' }) => text === label && /^https?:/.test(href))
  const [address, own] = [it.url, link?.href].map((url) => url?.replace(/#.*/s, ''))
  const isWhole = own !== undefined && linkAsRead(own).length < longestLink
  return it.method === 'GET' && address === own && isWhole
}

/**
 * The request as a model reads it. While somebody types, a search sends the first letters of the text again and again. These count as the whole text, so that
 * it is read once.
 */
function linesOf(cause: Cause, it: Sending): string[] {
  const { filled, isTyping, page } = cause
  const typed = letters(filled.at(-1)?.[1] ?? '')
  const all = [...inFull(it, page), ...goesAlong(it)]
  const lines = goesOnByItself(cause, it) ? all.map(withoutCode) : all
  const begun = lines.map((line) => letters(valueIn(line))).filter((value) => isTyping && typed.startsWith(value))
  // Only the longest is taken for a part of the text: beside “Jazz”, “Ja” may be a yes.
  const soFar = begun.toSorted((one, other) => other.length - one.length)[0]
  return lines.map((line) => (soFar && letters(valueIn(line)) === soFar ? line.replace(valueIn(line), typed) : line))
}
const valueIn = (line: string) => line.replace(/^[^:]*: /, '')
