import { has, speaksOfDeed } from '#rules/pages/deed-facts'
import { siteOf } from '#rules/pages/harmless-links'
import type { Verdict } from '#rules/pages/needs-yes'
import { holds, type Sending } from '#rules/pages/read-request'
import { says, wordsIn } from '#rules/pages/site-words'
import { isRecent } from './begun-by'
import { type Cause, isPressed } from './causes'
import type { Say, Weighed } from './waiting-questions'

/**
 * What a press does is written where it stands, and not in the address that it goes to: behind “One tap takes the hour” a picture may be
 * fetched, a channel listened to, or a click counted. So whatever way it goes, and however harmless that is called, all that comes of a
 * press waits together until somebody has read what stands there. So does what the page behind a link wants to send by itself, whenever
 * that is, unless it is proved harmless.
 */
export interface ReadFirst {
  /** Nobody has pressed anything for it just now: the page sends it by itself, and it may tell by now what it does. */
  isAlone(cause: Cause): boolean
  /** So much of what the page behind that press says by itself was read already, and did nothing. */
  hasReadEnough(cause: Cause): boolean
  /** True where it has to wait, or isn't sent. */
  hold(cause: Cause, one: One): boolean
  /** It is just being found out what else comes of a press. */
  isGathering(): boolean
  /** What waits for the answer to that question, together with what is asked about. */
  waitingFor(question: number): Together | undefined
  /** The question has been answered. All that has waited goes on, or isn't sent. */
  answer(question: number, say: Say): void
  /** The user has the page. */
  forget(): void
}

/** As it was weighed when its page has sent it: an answer may take half a minute. */
export interface One {
  weighed: Weighed
  judged: Verdict & {
    hasLedOn: boolean
    /** The page says it all the time. */
    isHabit: boolean
    /** Somebody has read that it is no deed. */
    isRead?: true
  }
}

export interface Together {
  cause: Cause
  main: One
  others: readonly One[]
}

interface Group {
  cause: Cause
  all: One[]
  /** Those that are asked about, the main one first. */
  told: One[]
  question?: number | undefined
  /** The user has said yes or no to it, or somebody has read that it does nothing. */
  state: 'waits' | 'agreed' | 'read' | 'shut'
}

interface Surroundings {
  /** Asks about it, unless the answer is known: then it gives no number. */
  ask(together: Together): number | undefined
  goOn(cause: Cause, one: One): void
  /** What the page said when it was read last. */
  textNow(): string
}

/** In milliseconds, until a page has sent all that it sends at once. */
const gathering = 100
/** Some pages tell others all day long how they are used, or check each field. */
const mostReports = 4
const mostRead = 8

export function openReadFirst({ ask, goOn, textNow }: Surroundings): ReadFirst {
  const groups = new Map<string, Group>()
  const reports = new Map<string, number>()
  const groupOf = ({ at }: Cause) => groups.get(`press ${at}`)
  const hasReadEnough = ({ at }: Cause) => (reports.get(`read ${at}`) ?? 0) >= mostRead
  const isAlone = (cause: Cause) =>
    cause.isUnread === true && (cause.isByPage === true || (!isRecent(cause.at) && isOver(groupOf(cause))))

  /**
   * What a page says by itself may be an order that looks like a report, as long as nobody has read what it says there. At first all pages do
   * so, and only beside a price or an order that is read.
   */
  function mayHide(cause: Cause, { weighed: { request } }: One): boolean {
    const isLate = !isRecent(cause.arrivedAt ?? cause.at)
    const isReport = request.method !== 'GET' && !request.isQuery && !hasReadEnough(cause)
    return isReport && (isLate || cause.mayBind === true) && groupOf(cause)?.state !== 'agreed'
  }

  /**
   * Beside a price or an order, the first that a page fetches by itself may be more than what it shows, and so may the first after a while.
   * By then the page itself may tell of one: "Your card will be active in ten seconds, 45 € a year".
   */
  function mayFetch(cause: Cause, { weighed: { request } }: One): boolean {
    const isOwn = siteOf(cause.page.url) === siteOf(request.url)
    const isLate = !isRecent(cause.arrivedAt ?? 0)
    if (!cause.isByPage || request.method !== 'GET' || !isOwn || isPart(request, isLate)) return false
    const key = `fetched ${cause.at} ${!isLate}`
    const isFirst = groups.get(`page ${cause.at}`)?.state === 'waits' || !reports.has(key)
    if (!isFirst || !(cause.mayBind || (isLate && speaksOfDeed(textNow())))) return false
    reports.set(key, 1)
    return groupOf(cause)?.state !== 'agreed'
  }

  function isAmongFirst(key: string): boolean {
    if (groups.get(key)?.state === 'waits') return true
    const count = reports.get(key) ?? 0
    reports.set(key, count + 1)
    return count < mostReports
  }

  function begin(cause: Cause, key: string, first: One): void {
    const group: Group = { cause, all: [first], told: [], state: 'waits' }
    groups.set(key, group)
    setTimeout(() => {
      if (groups.get(key) !== group) return
      group.told = group.all.toSorted((one, other) => rankOf(cause, other) - rankOf(cause, one))
      const [main, ...others] = group.told as [One, ...One[]]
      group.question = ask({ cause, main, others })
      // The answer is known.
      if (group.question === undefined) end(key, group, 'yes')
    }, gathering)
  }

  function end(key: string, group: Group, say: Say): void {
    const { cause, all, told } = group
    if (say === 'look') reports.set(`read ${cause.at}`, (reports.get(`read ${cause.at}`) ?? 0) + 1)
    if (say === 'later') groups.delete(key)
    else group.state = ({ yes: 'agreed', look: 'read', no: 'shut' } as const)[say]
    for (const one of all.filter((other) => other !== told[0])) {
      const { weighed, judged } = one
      const isRead = say === 'look' && judged.weight === 'deed' && told.includes(one)
      if (say === 'no' || say === 'later') weighed.waiting.drop()
      else goOn(cause, isRead ? { weighed, judged: { ...judged, weight: 'look', isRead } } : one)
    }
  }

  return {
    isAlone,
    hasReadEnough,
    hold(given, one) {
      // What a press has done is known by now: this comes of what was done since.
      const cause: Cause = given.since && isOver(groupOf(given)) ? given.since : given
      const isDeed = one.judged.weight === 'deed'
      const phase = isTyped(cause, one) ? 'typing' : isAlone(cause) ? 'page' : 'press'
      const key = `${phase} ${phase === 'typing' ? cause.page.url : cause.at}`
      const group = groups.get(key)
      const isToRead = {
        typing: () => !isDeed && !isDraft(one) && isAmongFirst(key),
        page: () =>
          isDeed ? cause.isByPage === true : (mayHide(cause, one) && isAmongFirst(key)) || mayFetch(cause, one),
        press: () => isPressed(cause, one.weighed.request.url) && !isOver(group),
      }
      if (!cause.isUnread || !isToRead[phase]()) return false
      if (group?.state === 'shut' && phase !== 'typing') one.weighed.waiting.drop()
      else if (group?.state === 'waits') group.all.push(one)
      else begin(cause, key, one)
      return true
    },
    isGathering: () => [...groups.values()].some(({ state, told }) => state === 'waits' && told.length === 0),
    waitingFor(question) {
      const group = [...groups.values()].find((one) => one.question === question && one.state === 'waits')
      const [main, ...others] = group?.told ?? []
      return group && main && { cause: group.cause, main, others }
    },
    answer(question, say) {
      const found = [...groups].find(([, group]) => group.question === question)
      if (found) end(...found, say)
    },
    forget() {
      for (const { all, state } of groups.values())
        if (state === 'waits') for (const { weighed } of all) weighed.waiting.drop()
      groups.clear()
      reports.clear()
    },
  }
}

const isOver = (group: Group | undefined) => group?.state === 'read' || group?.state === 'agreed'

/** Without its scripts and styles a page has nothing to say, and each has pictures. */
const isPart = ({ url, values }: Sending, isLate: boolean): boolean =>
  /\.(?:m?js|css|woff2?|ttf)$/.test(new URL(url).pathname) ||
  (!isLate && new URL(url).pathname.endsWith('.json')) ||
  (values.length === 0 && /\.(?:svg|png|jpe?g|gif|webp|avif|ico|mp[34]|webm)$/.test(new URL(url).pathname))

/** What was typed is sent as soon as it stands there. */
const isTyped = ({ isTyping, label, filled }: Cause, { weighed: { request } }: One): boolean =>
  isTyping === true && (!label || filled.some(([, text]) => holds(request, text, true)))

const isDraft = ({ weighed: { request } }: One): boolean =>
  has(new URL(request.url).pathname.split('/').flatMap(wordsIn), says.ofDrafts)

/** What speaks for a deed says most of the press, and what only goes to others least. */
function rankOf({ page }: Cause, { weighed: { request }, judged }: One): number {
  const isSure = judged.weight === 'deed' && !judged.isOpen
  const isOwn = siteOf(page.url) === siteOf(request.url)
  const isSaid = request.method !== 'GET' || request.way === 'page'
  return Number(isSure) * 8 + Number(isOwn) * 4 + Number(isSaid) * 2 + Number(judged.weight === 'deed')
}
