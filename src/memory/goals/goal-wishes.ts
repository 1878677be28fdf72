import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { goalCountedAnew, goalsCountedAlike, isAmountAlone, namesSeveral } from '#memory/goals/goal-progress'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { wordsShared } from '#rules/language/titles'
import { begunLarge } from '#rules/text'
import { namesMonth } from '#rules/time/periods'
import { saysThanks, withoutSigh } from '#wishes/answers'
import { saying, sayingOf } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { is, type Mark, type Piece, said, says } from '#wishes/said'
import { bareThing } from '#wishes/things'
import { isToldAsOrder, isWish } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

export const goal: Wish = {
  name: 'goal',
  tellsAll: ({ what = '' }) => goalsCountedAlike(what).length === 0,
  brief: '',
  told: { what: 'goal to reach, or: show' },
  // "12 books this year, this was number 4": nothing can be put to a goal that isn't there yet.
  more: { until: 'its date, as 2027-12-31', done: 'what the user has done for it by now' },
  quotes: () => ['what', 'until', 'done'],
  offer: 'Make it a goal',
  signs: ['goal'],
  // "I want to learn Swahili by June" and "… to save 2000 euros". Of tonight's pizza nobody makes a goal.
  isNear: (_, message) =>
    said(message).pieces.some(isWish) &&
    (namesMonth(message) || isOfDate(message) || (says(message, 'amount') && !says(message, 'when', 'time'))),
  reads: ({ what }) => what === 'show',
  sure: [
    'turn? goal : what',
    'what and turn goal',
    'what turn goal',
    'put what onto goal! put?',
    'what onto goal! put',
  ],
  // "Add 10 km to my goal" is progress.
  isSure: (found, clause, chat) =>
    isThing(found, clause, chat) &&
    !untilThen(found.what ?? '') &&
    !tellsProgress(found.what ?? '') &&
    // "This week I want to run 30 km" is called otherwise.
    !says(goalIn(found.what ?? ''), 'aim') &&
    (found.put === undefined || (says(clause, 'own') && !says(found.what ?? '', 'amount'))),
  // "20" alone is nothing to reach, and "that's a lot" no will to.
  isPossible: ({ what = '' }, message) =>
    ((what === 'show' || !onlyTells(message)) &&
      !(isAmountAlone(what) && (/^[\d\s.,]+$/.test(what) || says(message, 'time')))) ||
    goalCountedAnew(what, message) !== null,
  order({ what = '', until: timeframe, done: entry }, clause) {
    const anew = clause && goalCountedAnew(what, clause)
    if (anew) return anew
    const goal = goalIn(what)
    const created = { action: 'create' as const, goal, timeframe, ...(entry && { entry }) }
    const goal104 = what === 'show' ? { action: 'list' as const } : created
    return { intent: 'goal_action', goal104 }
  },
}

export const idea: Wish = {
  name: 'idea',
  tellsAll: () => true,
  brief: '',
  told: { what: 'idea to keep' },
  quotes: () => ['what'],
  offer: 'Keep the idea',
  signs: ['idea keep', 'idea turn', 'own idea'],
  heads: ['= idea know within newly some these it'],
  sure: ['turn? idea : what', 'keep/store these? idea : what', 'what turn idea'],
  isSure: isThing,
  order: ({ what }) => ({ intent: 'idea_action', idea105: { action: 'create', text: bareThing(what) } }),
}

/** "Ooh the pears. Save that as an idea", of “Poached pears in red wine”: what is meant was told there, and only who has read it can write it down. */
/** "Put that on my goals" and "Goal: thanks" name nothing to keep. */
function isThing(found: Found, clause: string, chat?: Chat): boolean {
  const { what = '' } = found
  const isOpen = pointsBack(what) || saysThanks(what) || isOfAnswer(what, chat)
  return !isOpen && !namesSeveral(clause) && isApart(found, clause)
}

function isOfAnswer(what: string, chat?: Chat): boolean {
  const { content = '' } = (chat && latestAnswer(chat)) || {}
  const named = said(withoutSigh(what)).pieces.filter((piece) => !is(piece, 'little', 'article', 'yes', 'end'))
  const isTold = ({ text }: Piece) => wordsShared(text, content) > 0
  return named.length > 0 && named.length <= mostInName && named.every(isTold)
}
const mostInName = 3

/** What is to be reached, as its own line. */
export const goalIn = (what: string): string =>
  begunLarge(
    bareThing(what)
      .replace(aims, '')
      .replace(/[.!。！]$/, ''),
  )

/** "I want to save 2000 euros" is called "Save 2000 euros". */
const aims = new RegExp(`^(?:${sayingOf('aimsTo')})\\s+`, 'iu')

/** "Down to 88 kilos by the end of feb", "… until Easter" has its day in words, which a model reads. */
const untilThen = (what: string) =>
  what
    .split(/[,;(–—]\s*/)
    .slice(1)
    .some(isDay) ||
  (until.test(what) && (namesMonth(what) || feasts.test(what) || timesIn(what).length > 0)) ||
  inShort.test(what)
/** "25 weddings next year, got 11 booked": one is to be reached, and the other has been. */
const tellsProgress = (what: string) => what.split(/[,;(–—]\s*/).filter((part) => /\d/.test(part)).length > 1

/** "Want 40 hours behind the wheel before my test on 12 feb" */
const isOfDate = (message: string) => timesIn(message).some(({ said: { date, clock } }) => date && !clock)

/** "Run the half marathon, 17 October" */
const isDay = (part: string) => wholeTime(part.replace(/[).!\s]+$/, ''))?.said.date !== undefined
const feasts = saying('feasts')
const until = saying('byThen')
const inShort = new RegExp(`(?<!\\p{L})(?:${sayingOf('lateIn')}) (?:${sayingOf('shortMonths')})(?!\\p{L})`, 'iu')

/** "Run a marathon, make it a goal", but not "We want to make it a goal". */
export const isApart = ({ what = '', turn, ':': colon }: Found, clause: string) =>
  turn === undefined ||
  colon !== undefined ||
  clause.slice(clause.indexOf(what) + what.length, clause.lastIndexOf(turn)).trim() !== ''

/** "That's a lot" tells something of nobody, and sets no goal, though a weak model makes one of it. */
function onlyTells(message: string): boolean {
  // The words before tell its language.
  const pieces = said(message).pieces.filter(({ start }) => start >= message.length - withoutSigh(message).length)
  const holds = (...marks: readonly Mark[]) => pieces.some((piece) => is(piece, ...marks))
  const isAim = holds('own', 'goal', 'aim', 'urges', 'amount', 'time', 'when', 'move', 'mend') || namesMonth(message)
  return holds('tells') && !isAim && !/\d/.test(message) && !isToldAsOrder(message)
}
