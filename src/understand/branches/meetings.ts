/*
 * Answers messages about kept meetings: it records one, lists them, recaps one, drafts a follow-up
 * or deletes one. The understood wish picks the branch, and a wish without an action counts as a
 * recap. What concerns a single meeting first settles which one is meant, by a day named in the
 * message or else by the title. All branches work on state.meetings105, and a result of { handled:
 * false } leaves the message unanswered here.
 */
import type { Meeting } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/change-with-undo'
import { folded } from '#memory/facts/compare-facts'
import { findRecords } from '#memory/find-record'
import { dayFor, todayKey104 } from '#memory/log/days'
import {
  attendeesIn,
  composeFollowUp105,
  deleteMeeting,
  isEmptyRecap,
  type Recorded,
  recapParts,
  recordMeeting,
} from '#memory/notes/meetings'
import { memorySays } from '#memory/says'
import { literal, literalLines } from '#rules/language/literal'
import { dayOf, dayText } from '#rules/time/calendar'
import { pastDayIn } from '#rules/time/spoken-days'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import {
  behindOrder,
  deleteOnYes,
  listAll,
  ordersNothing,
  refuseInTemporary,
  theOne,
} from '#understand/branches/which-record'
import { askFor } from '#understand/lacks'
import { toldBefore } from '#understand/told-before'
import type { Understanding } from '#wishes/intents'
import { keepsOnlyThis } from '#wishes/pointing'
import { is } from '#wishes/said'
import { firstWord, isToldAsOrder } from '#wishes/told'

type Wish = NonNullable<Understanding['meeting105']>

export async function tendMeetings(asked: Asked): Promise<Outcome> {
  const { said, understanding } = asked
  const wish: Wish = understanding.meeting105 ?? {}
  const { action = 'recap', meeting: name = '' } = wish
  const { list } = state.meetings105
  // The three actions passed here only read the meetings. Recording and deleting change them, so
  // they are left off, and the check has to come before either can run.
  const refused = await refuseInTemporary(asked, action, ['list', 'recap', 'follow_up'])
  if (refused) return refused
  // Recording and listing stand above the check for an empty list: the first meeting has to be
  // recordable while there is none.
  if (action === 'record') return record(asked, wish)
  if (action === 'list') {
    const lines = list.map(({ title, date }) => (date ? `${title} (${dayFor(said, date)})` : title))
    return listAll(asked, 'meeting', lines)
  }
  // Without any, "What did we decide?" is a question about this chat.
  if (list.length === 0) return { handled: false }
  // One meeting on the named day is passed on by its id, so its title need not have been said.
  // With two on that Friday, the choice is between those two; with none, the name is looked for
  // among all meetings.
  const those = onThatDay(asked.text, name)
  const [only, ...others] = those
  const found = await theOne(asked, only ? those : list, only && others.length === 0 ? only.id : name, 'meeting')
  if ('asked' in found) return found.asked
  if (action === 'delete') return remove(asked, found.record)
  return action === 'recap' ? tellRecap(asked, found.record) : followUp(asked, found.record)
}

function remove(asked: Asked, { id, title }: Meeting): Promise<Dispatch> {
  const about = { kind: 'meeting', title, steps: 0 } as const
  // Nothing is deleted yet: the callback does it, and it goes by id because two meetings may share
  // a title.
  return deleteOnYes(asked, 'meeting-delete105', ['meetings105'], about, () => deleteMeeting(state.meetings105, id))
}

/** "What did we decide on Friday?" names a day and no title. */
function onThatDay(message: string, name: string): Meeting[] {
  const { list } = state.meetings105
  const today = dayOf(todayKey104())!
  // A day in the message itself goes before one that was understood as the meeting's name. Without
  // either the result is empty, and the caller falls back to the whole list.
  const day = pastDayIn(message, today) ?? dayOf(name)
  return day ? list.filter(({ date }) => date === dayText(day)) : []
}

/** In the words of the user: what a model makes of them may be shorter than what was decided. */
async function record(asked: Asked, { meeting = '', text = '' }: Wish): Promise<Dispatch> {
  const { chat, text: message, said: spoken } = asked
  const says = memorySays(spoken)
  const before = await toldBefore(asked, text, meeting, true)
  if (!text && !before && ordersNothing(message))
    return askFor(asked, says('whatText', { kind: 'meeting' }), 'meeting105.text')
  // What was told before this message wins over the message, which then may hold nothing but the
  // order.
  const said = before?.text ?? toldIn(message, text)
  const today = todayKey104()
  const known = findRecords(state.meetings105.list, meeting)
  // A single match lends its stored title, so a loosely named meeting is recorded under the title
  // it already has. Otherwise the given name stands, or a title made from today's date.
  const title = known.length === 1 ? known[0]!.title : meeting || says('meetingOf', { day: dayFor(spoken, today) })
  // Starts as a refusal, so that nothing is reported as recorded unless the callback below has
  // filled it in.
  let made: Recorded = { refusal: '' }
  const isKept = change(
    ['meetings105'],
    () => ('refusal' in made ? '' : says('saved', { kind: 'meeting', title })),
    () => {
      made = recordMeeting(state.meetings105, { title, date: today, text: said }, Date.now())
    },
    undefined,
    spoken,
  )
  // TypeScript still takes it for the refusal assigned above, as it doesn't follow assignments
  // inside a callback; hence the cast.
  const now = made as Recorded
  if ('refusal' in now) return say(chat, says.retell('notRecorded', now.refusal))
  return say(chat, isKept ? says('recorded', { title, isNew: now.isNew }) : says('notSaved', { kind: 'meeting' }))
}

/** All that the message tells, without the sentence that only has it recorded. */
function toldIn(message: string, text: string): string {
  // "Attendees: Anna, Ben" is no order with its text behind it.
  if (attendeesIn(message.trim().split('\n')[0]!).length > 0) return message.trim()
  // The lookbehind leaves the closing mark on its sentence, and "3.5" stays whole because a space
  // must follow. The cuts by length further down rely on these pieces being exact.
  const sentences = message.trim().split(/(?<=[.!?。！？])\s+|\n+/)
  const isVerbatim = text && folded(message).includes(folded(text))
  if (sentences.length === 1) return behindOrder(message) || (isVerbatim ? text : message.trim())
  // "Keep that as meeting notes"
  const ordersIt = (sentence: string) =>
    (isToldAsOrder(sentence) || is(firstWord(sentence), 'store')) && keepsOnlyThis(sentence)
  const [first = '', last = ''] = [sentences[0], sentences.at(-1)]
  // Of "We chose May. Keep that as meeting notes" the last 26 characters go and "We chose May." is
  // left. The end is tried before the beginning.
  if (ordersIt(last)) return message.trim().slice(0, -last.length).trim()
  return behindOrder(message) || (ordersIt(first) ? message.trim().slice(first.length).trim() : message.trim())
}

/** Others have spoken there: their words stand as they are, and none as a heading or a link of the app. */
function tellRecap({ chat, said }: Asked, meeting: Meeting): Promise<Dispatch> {
  if (isEmptyRecap(meeting.recap)) return say(chat, memorySays(said)('noRecap'))
  const head = `**${literal(meeting.title)}**${meeting.date ? ` — ${dayFor(said, meeting.date)}` : ''}`
  const parts = recapParts(meeting, said).map(
    ([heading, lines]) => `${heading}\n${lines.map((line) => `- ${literal(line)}`).join('\n')}`,
  )
  return say(chat, [head, ...parts].join('\n\n'), { quotesFor: meeting.title })
}

function followUp({ chat, said }: Asked, meeting: Meeting): Promise<Dispatch> {
  // A follow-up needs somebody to go to, so without attendees no draft is made.
  const isAlone = meeting.attendees.length === 0
  return say(chat, isAlone ? memorySays(said)('nobodyThere') : literalLines(composeFollowUp105(meeting, said)))
}
