/*
 * Turns what a user says about the browser into five wishes: saved logins, running tasks, opening
 * a site, a step in the open page and the pages visited before. Small helpers judge a clause by
 * its marks or by patterns, and the hooks of the entries build on them to tell whether a wish is
 * sure, possible, or only reads. An entry then ends in one of two ways. Those for open and step
 * return an order, which names an intent and leaves the work to the caller, while the others do
 * the work themselves in act. No state is kept here between calls.
 */
import { siteAsked } from '#browser/errands'
import { pageOf } from '#browser/live/session'
import { isAtWork, taskAtWork } from '#browser/task/latest'
import { mayBeForPage, stepHere } from '#browser/what-is-wanted'
import { answeredNow } from '#chats/message'
import { isUsable } from '#connectors/records'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { asksOfDeed } from '#rules/answers/deed-claims'
import { loginAsk } from '#rules/asks/login-asks'
import { browserChoiceIn } from '#rules/asks/own-chrome-asks'
import { homeOf } from '#rules/pages/known-sites'
import { saysOnly } from '#wishes/answers'
import { firstOf, is, type Mark, said, says } from '#wishes/said'
import { isNegated } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

/** What says no more than that the site is to be opened. */
const opens: readonly Mark[] = ['site', 'open', 'browser', 'little', 'please', 'and', 'end', 'when']
/**
 * One piece that carries none of these marks is enough to make the clause work, and a clause
 * without pieces is not work. The order for open passes the clause on as an instruction only in
 * that case.
 */
const isWork = (clause: string) => said(clause).pieces.some(({ marks }) => !opens.some((mark) => marks.has(mark)))

/**
 * "Look up on fitbox.example what it costs": the site that is to be searched, and not the web. Where the user is connected,
 * the service itself is asked.
 */
function siteSearched(clause: string): string | undefined {
  // Verb, small word and site must be adjacent, starting at the piece that firstOf picks. What
  // follows the site is ignored here. If nothing is picked, indexOf gives -1 and the slice keeps
  // just the last piece, so no site is found.
  const { pieces } = said(clause)
  const [verb, on, site] = pieces.slice(pieces.indexOf(firstOf(pieces)!))
  if (!is(verb, 'search') || !is(on, 'little') || !is(site, 'site')) return undefined
  const name = site!.text.toLowerCase()
  // A usable connection gives undefined, so the clause does not count as a site to open. Otherwise
  // the known home of the site goes before the text as it was typed.
  return isUsable(name) ? undefined : homeOf(name) || site!.text
}

/** "Show me my browser tasks": they are no entries of a list that the user keeps. */
const ofBrowser =
  /browser[ -]?(?:tasks?|jobs?|aufgaben?|aufträge?)|(?:tasks?|jobs?|aufgaben?|aufträge?|tareas|tâches|attività|compiti|tarefas)(?: \p{L}+){0,3} (?:browser|navegador|navigateur)|浏览器(?:里|中|中?正在进行)?的?任务/iu
/**
 * The g flag is there for replace, which must take out each such word. A test with it would
 * remember its position between calls, so ofBrowser, which is tested, goes without.
 */
const inWork =
  /(?<!\p{L})(?:running|active|open|waiting|under way|there|lauf(?:en|ende?n?)|offene?n?|gerade|now|jetzt)(?!\p{L})/giu

/**
 * The phrase itself, words for running and question marks are cut out, and what is left may only
 * be filler. "Which browser tasks are running?" leaves "Which are" for saysOnly, while "Browser
 * tasks?" leaves no letter at all and passes at once.
 */
function asksForTasks(clause: string): boolean {
  if (!ofBrowser.test(clause)) return false
  const rest = clause.replace(ofBrowser, ' ').replace(inWork, ' ').replace(/[?？]/g, ' ')
  return !/[\p{L}\p{N}]/u.test(rest) || saysOnly(rest, 'show', 'tell', 'words', 'asks', 'own', 'little', 'open', 'list')
}

/** What was done in the browser last has not come to its end. */
function wasStopped({ messages }: Chat): boolean {
  // Only the latest message whose task has a job id counts, so an older stopped task no longer
  // matters once a later one is completed. A chat without such a task gives false.
  const task = messages.findLast(({ lvTask }) => lvTask?.jobId107)?.lvTask
  return task !== undefined && task.status !== 'completed' && !isAtWork(task)
}

const saidIn = (chat: Chat) => answeredNow(chat)?.content ?? ''

/**
 * Four hooks of the history wish share this test, so what is offered and what is done agree.
 * Showing is the default: an empty find gives true, and { history: 'clear' } gives false.
 */
const clearsNothing = ({ history = '', wipe, take, drop }: Found): boolean =>
  (wipe ?? take ?? drop) === undefined && !/clear|delet|wipe|remov/i.test(history)

/**
 * The keys are in lower case because the step is lowered before the lookup. A step such as "click
 * the second result" has no entry, so its action is undefined and the clause alone says what to
 * do.
 */
const ways: Readonly<Record<string, NonNullable<Order['lifecycle']>['action']>> = {
  ...{ stop: 'stop', close: 'close', hide: 'minimize', switch: 'switch' },
}

export const wishes: Wish[] = [
  {
    name: 'login',
    brief: '',
    told: { way: 'save, delete or list', site: 'address of the site that the saved login is for' },
    offer: 'Save the login',
    signs: ['logins', 'password drop', 'password take', 'password keep', 'password store'],
    isNear: (_, message) => loginAsk(message) !== null,
    // Read at each call, since the slot in late may be filled after this list is built.
    isThere: () => late.tendLogins !== undefined,
    isMeant: (_, message) => says(message, 'logins', 'password'),
    reads: ({ way = '' }) => !/save|delete/i.test(way),
    ends: ({ way = '' }) => (/delete/i.test(way) ? { by: ['take'], of: 'site' } : undefined),
    // The user fills in the form that comes.
    isHarmless: ({ way = '' }) => !/delete/i.test(way),
    isOwnAnswer: true,
    async act({ way = '', site = '' }, chat) {
      const [order] = /save|delete/i.exec(way) ?? []
      const wish = `${way} my login for ${site}`
      const asked = { order: order?.toLowerCase() === 'delete' ? 'delete' : 'save', site, wish } as const
      // Without save or delete in the way, this is a question: a site gives CHECK_HOST for that
      // host, and no site gives LIST with a null host.
      const line = order
        ? await late.tendLogins?.(asked, chat, wish)
        : await late.answerVaultQuery20?.(chat, {
            ...{ operation: site ? 'CHECK_HOST' : 'LIST', asks_for_secret: false, host: site || null },
          })
      // A handler that is not set, or an empty line, comes out as true.
      return line || true
    },
  },
  {
    name: 'errands',
    told: { errands: 'show: what the assistant does in the browser now, and did there before' },
    signs: ['browser task'],
    sure: ['*'],
    isSure: (_, clause) => asksForTasks(clause),
    needsNoOrder: () => true,
    reads: () => true,
    isOwnAnswer: true,
    act: async (_, chat) => (await import('#browser/tasks-told')).tellTasks(chat, saidIn(chat)),
  },
  {
    name: 'open',
    told: { site: 'site to open or do something at' },
    isCommon: true,
    signs: ['open site', 'site', 'browser'],
    sure: ['open site', '*'],
    isSure: ({ site }, clause) => (site ?? siteSearched(clause)) !== undefined || siteAsked(clause) !== '',
    needsNoOrder: (_, clause) => siteAsked(clause) !== '',
    isStated: (_, clause) => siteAsked(clause) !== '',
    // They are done there.
    holds: ['search', 'media', 'step'],
    isOwn: true,
    isMeant: ({ site = '' }, message) =>
      said(site).marks.has('site') || said(message).marks.has('open') || said(message).marks.has('browser'),
    // "Did you book?", after that was stopped: opened once more, it would be booked.
    isPossible: (_, message, chat) => !(chat && wasStopped(chat) && asksOfDeed(message) && siteAsked(message) === ''),
    offer: 'Open it',
    order({ site }, clause) {
      // A browser named in the clause goes first: siteAsked is then skipped, so the choice reaches
      // the lifecycle order and is not lost in a url_read, which has no place for it.
      const choice = browserChoiceIn(clause)?.choice
      const asked = choice ? '' : siteAsked(clause)
      if (asked) return { intent: 'url_read', url: asked }
      const url = site ?? siteSearched(clause)
      const lifecycle = { action: 'open' as const, url, ...(isWork(clause) && { instruction: clause }) }
      return { intent: 'browser_lifecycle', lifecycle, browser: { choice } }
    },
  },
  {
    name: 'step',
    told: { step: 'what to do in the page that is open in the browser, or: stop, close, hide or switch' },
    isNear: (chat, message) => mayBeForPage(message, chat),
    sure: ['*'],
    isSure: (_, clause, chat) => chat !== undefined && stepHere(clause, chat) !== null,
    // "Back", "the second result"
    needsNoOrder: (_, clause) => !isNegated(clause),
    isOwn: true,
    // Either is enough: a page on screen for this chat, or a task still at work in it.
    isPossible: (_, __, chat) => chat !== undefined && (pageOf(chat.id) ?? taskAtWork(chat.id)) !== null,
    offer: 'Do it on the page',
    order: ({ step = '' }, clause) => ({
      intent: 'browser_lifecycle',
      lifecycle: { action: ways[step.toLowerCase()], instruction: clause },
    }),
  },
  {
    name: 'history',
    told: { history: 'show or clear: the pages that were open in the browser before' },
    // "Which page did I have open?"
    signs: ['visited', 'asks sheet been own', 'asks app been own', 'sheet been later'],
    sure: ['wipe/take/drop visited', 'visited wipe/take', 'show/open? visited'],
    needsNoOrder: clearsNothing,
    reads: clearsNothing,
    asks: true,
    offer: (found) => (clearsNothing(found) ? 'Show the list' : 'Clear the list'),
    isOwnAnswer: true,
    // Showing happens at once, while clearing goes through clearWhenSure, where the user can still
    // say no and keep the list.
    async act(found, chat) {
      if (clearsNothing(found)) return (await import('#browser/visits-told')).tellVisits(chat, saidIn(chat))
      return (await import('#browser/clear-history')).clearWhenSure(chat)
    },
  },
]
