import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { findRecords, unmetAmong } from '#memory/find-record'
import { titleOf } from '#memory/lists/which-list'
import { logOrder } from '#memory/log/log-words'
import { attendeesIn } from '#memory/notes/meetings'
import { timeIn } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { nextFire, ruleFromArgs } from '#rules/time/schedule'
import { wantsWords } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order, Wish } from '#wishes/wish'

export const meeting: Wish = {
  name: 'meeting',
  brief: '',
  // All that is told of it was said there, its questions too.
  holds: ['meeting'],
  told: { title: 'title of a meeting', way: 'record what was said there, recap or follow-up' },
  signs: ['meeting count', 'meeting keep', 'meeting before', 'meeting read'],
  // "Show me the recap", "What was decided in the meeting?"
  isNear: (_, message) =>
    tellsMeeting(message) ||
    (state.meetings105.list.length > 0 &&
      (says(message, 'recap') || (says(message, 'meeting') && says(message, 'past', 'been')))),
  sure: ['*'],
  isSure: (_, clause) =>
    recordedIn(clause) !== null ||
    (state.meetings105.list.length > 0 && attendeesIn(clause).length > 0) ||
    asksForRecap(clause) ||
    (says(clause, 'before') && wantsWords(clause) && meetingIn(clause) !== undefined),
  isMeant: (_, message) => says(message, 'meeting', 'recap') || meetingIn(message) !== undefined,
  offer: 'Record the meeting',
  unmet: ({ title = '', way = '', ...found }) =>
    meetingWay(way) === 'record'
      ? null
      : unmetAmong(title, state.meetings105.list, (meant) => ({ ...found, way, title: meant })),
  reads: ({ way = '' }) => meetingWay(way) !== 'record',
  order({ title, way = '' }, clause, chat) {
    const recorded = recordedIn(clause)
    if (recorded) return { intent: 'meeting_action', meeting105: { action: 'record', ...recorded } }
    if (attendeesIn(clause).length > 0)
      return {
        intent: 'meeting_action',
        meeting105: { action: 'record', meeting: meetingAtHand(chat), text: clause },
      }
    const text = way.replace(/^record\b[\s:]*/i, '')
    const action = meetingWay(way)
    const ahead = action === 'record' && !text ? meetingAhead(title, clause) : null
    if (ahead) return ahead
    return {
      intent: 'meeting_action',
      meeting105: {
        action,
        meeting:
          title ||
          (meetingIn(clause) ?? (says(clause, 'last') ? state.meetings105.list[0] : justRecorded(chat)))?.title,
        ...(action === 'record' && text && { text }),
      },
    }
  },
}

/** "Show me the recap", right after it was recorded */
function justRecorded(chat?: Chat) {
  const { action, meeting = '' } = chat?.conv20?.lastUnderstanding20?.meeting105 ?? {}
  const { list } = state.meetings105
  return action === 'record' ? (findRecords(list, meeting)[0] ?? list[0]) : undefined
}

/** Whoever tells who was there speaks of the meeting that was asked for last. */
function meetingAtHand(chat?: Chat): string {
  const named = chat?.conv20?.lastUnderstanding20?.meeting105?.meeting ?? ''
  return findRecords(state.meetings105.list, named)[0]?.title ?? state.meetings105.list[0]?.title ?? ''
}

/** The one whose title stands in the message. */
const meetingIn = (message: string) => findRecords(state.meetings105.list, message)[0]

const gatherings = saying('gatherings')

/** Three of them. A pasted picture is one long word, so none is looked for from each of its letters. */
const hasWords = /\S\s\S+\s\S/

const headAndText = /^([^:：\n]{1,100})[:：\n]\s*(\S[\s\S]*)$/

/** "Meeting with Ann today: we take the blue logo" */
function tellsMeeting(message: string): boolean {
  const [, head = '', text = ''] = headAndText.exec(message) ?? []
  return hasWords.test(text) && (says(head, 'meeting') || gatherings.test(head)) && !isToldAsOrder(head)
}

/** "Record the meeting Project sync: we ship on Friday. Anna writes the notes." */
function recordedIn(clause: string): { meeting: string; text: string } | null {
  const [, head = '', text = ''] = headAndText.exec(clause) ?? []
  const { pieces } = said(head)
  const first = pieces.find(({ marks }) => !marks.has('please') && !marks.has('end'))
  const at = pieces.findIndex(({ marks }) => marks.has('meeting'))
  if (!first?.marks.has('count')) return null
  // "Record the project sync: we ship on Friday" tells of a meeting. An idea, a recipe and a reminder are none.
  const name = titleOf(head.slice(first.end).trim())
  const isKnown = at < 0 && findRecords(state.meetings105.list, name).length === 1
  const isTold = hasWords.test(text) && !logOrder(clause)
  if (at < 0 && isTold && (isKnown || gatherings.test(name))) return { meeting: name, text }
  if (at < 0 || pieces[at - 1]?.marks.has('some')) return null
  const title = pieces.slice(at + 1).find(({ marks }) => !marks.has('little'))
  if (title) return { meeting: head.slice(title.start).trim(), text }
  // "Record the budget meeting", and not "today's" or "my last meeting"
  const kind = pieces
    .slice(pieces.indexOf(first) + 1, at)
    .find(({ text, marks }) => marks.size === 0 && /^\p{L}/u.test(text))
  return { meeting: kind ? begunLarge(head.slice(kind.start, pieces[at]!.end)) : '', text }
}

/** "Show me the recap of my last meeting", where there is one. A "recap of season two" is another matter. */
function asksForRecap(clause: string): boolean {
  const isIdle = (piece: Piece) =>
    is(piece, 'little', 'own', 'show', 'tell', 'words', 'read', 'meeting', 'last', 'recap', 'please', 'end')
  return (
    says(clause, 'recap') &&
    state.meetings105.list.length > 0 &&
    (meetingIn(clause) !== undefined || said(clause).pieces.every(isIdle))
  )
}

/** "Tomorrow at 2 there's the meeting with Ann": nothing was said there yet that could be recorded, though a small model orders that. */
function meetingAhead(title: string | undefined, clause: string): Order | null {
  const time = timeIn(clause)
  const { clock, ...day } = time?.said ?? {}
  if (!title || !time || !clock || Object.keys(day).length === 0 || says(clause, 'past', 'been')) return null
  const args = ruleArgumentsOf(time, Date.now(), userZone())
  const isAhead = args?.at && nextFire(ruleFromArgs(args), Date.now(), userZone()) !== null
  return isAhead ? { intent: 'schedule_reminder', schedule: { kind: 'say', text: begunLarge(title), args } } : null
}

/** All else that a model writes there is what was said, and to be kept. */
function meetingWay(way: string): 'record' | 'recap' | 'follow_up' {
  if (way.startsWith('follow')) return 'follow_up'
  return way === '' || way.startsWith('recap') ? 'recap' : 'record'
}
