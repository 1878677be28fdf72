import type { Meeting } from '#core/records'
import { state } from '#core/state'
import { change } from '#memory/changes'
import { todayKey104 } from '#memory/days'
import { findRecords } from '#memory/find-record'
import {
  attendeesIn,
  composeFollowUp105,
  isEmptyRecap,
  type Recorded,
  recapParts,
  recordMeeting,
} from '#memory/meetings'
import { dayFor, type RecordReplies, recordRepliesTo } from '#memory/record-replies'
import { folded } from '#memory/words'
import { dayOf, dayText } from '#rules/time/calendar'
import { pastDayIn } from '#rules/time/spoken-days'
import type { Asked, Outcome } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { behindOrder, listing, refuseInTemporary, theOne } from '#understand/branches/records'
import type { Understanding } from '#wishes/intents'

type Wish = NonNullable<Understanding['meeting105']>

const words = { which: 'Which meeting do you mean?', are: 'Your meetings are:', none: 'No meetings are recorded yet.' }

export async function tendMeetings(asked: Asked): Promise<Outcome> {
  const { chat, understanding } = asked
  const own = recordRepliesTo(asked.said)
  const wish: Wish = understanding.meeting105 ?? {}
  const { action = 'recap', meeting: name = '' } = wish
  const { list } = state.meetings105
  const refused = await refuseInTemporary(asked, action, ['list', 'recap', 'follow_up'])
  if (refused) return refused
  if (action === 'record') return record(asked, wish)
  if (action === 'list') {
    if (list.length === 0) return say(chat, own?.none ?? 'No meetings recorded yet.')
    const lines = list.map(({ title, date }) => (date ? `${title} (${dayFor(asked.said, date)})` : title))
    return say(chat, listing(own?.are ?? 'Your meetings:', lines, own?.more ?? 'Settings under Meetings'))
  }
  // Without any, "What did we decide?" is a question about this chat.
  if (list.length === 0) return { handled: false }
  const those = onThatDay(asked.text, name)
  const found = await theOne(
    asked,
    those,
    those.length === 1 && those.length < list.length ? those[0]!.id : name,
    words,
  )
  if ('asked' in found) return found.asked
  return action === 'recap' ? tellRecap(asked, found.record) : followUp(asked, found.record)
}

/** "What did we decide on Friday?" names a day and no title. */
function onThatDay(message: string, name: string): Meeting[] {
  const { list } = state.meetings105
  const today = dayOf(todayKey104())!
  const day = pastDayIn(message, today) ?? dayOf(name)
  const those = day ? list.filter(({ date }) => date === dayText(day)) : []
  return those.length > 0 ? those : list
}

/** In the words of the user: what a model makes of them may be shorter than what was decided. */
async function record(
  { chat, text: message, said: spoken }: Asked,
  { meeting = '', text = '' }: Wish,
): Promise<Dispatch> {
  const own = recordRepliesTo(spoken)
  const isVerbatim = text && folded(message).includes(folded(text))
  const written = behindOrder(message) || (isVerbatim ? text : message.trim())
  // "Attendees: Anna, Ben" is no order with its text behind it.
  const said = attendeesIn(message.trim().split('\n')[0]!).length > 0 ? message.trim() : written
  const today = todayKey104()
  const known = findRecords(state.meetings105.list, meeting)
  const title = known.length === 1 ? known[0]!.title : meeting || `Meeting ${dayFor(spoken, today)}`
  let made: Recorded = { refusal: '' }
  const isKept = change(
    ['meetings105'],
    () => ('refusal' in made ? '' : (own?.saved(title) ?? 'Meeting recorded')),
    () => {
      made = recordMeeting(state.meetings105, { title, date: today, text: said }, Date.now())
    },
    undefined,
    spoken,
  )
  const now = made as Recorded
  if ('refusal' in now) return say(chat, now.refusal)
  if (!isKept) return say(chat, own?.notSaved ?? 'That meeting could not be saved just now.')
  if (own) return say(chat, own.recorded(title))
  return say(chat, `${now.isNew ? 'Recorded' : 'Added'} — "${title}". Ask me for the recap any time.`)
}

function tellRecap({ chat, said }: Asked, meeting: Meeting): Promise<Dispatch> {
  const own = recordRepliesTo(said)
  if (isEmptyRecap(meeting.recap)) {
    return say(chat, own?.noRecap ?? 'That meeting has no recap yet — tell me what was decided and I will write it up.')
  }
  const head = `**${meeting.title}**${meeting.date ? ` — ${dayFor(said, meeting.date)}` : ''}`
  const parts = recapParts(meeting).map(
    ([name, lines]) => `${own?.recap[name] ?? name}\n${lines.map((line) => `- ${line}`).join('\n')}`,
  )
  return say(chat, [head, ...parts].join('\n\n'))
}

function followUp({ chat, said }: Asked, meeting: Meeting): Promise<Dispatch> {
  const own = recordRepliesTo(said)
  if (meeting.attendees.length === 0) {
    return say(
      chat,
      own?.nobodyThere ??
        'That meeting has no confirmed attendees to follow up with. Tell me who was there, as “Attendees: …”.',
    )
  }
  return say(chat, own ? mailIn(own, meeting, dayFor(said, meeting.date)) : composeFollowUp105(meeting))
}

/** The same as a mail in the user's language. */
function mailIn(own: RecordReplies, { title, attendees, recap }: Meeting, day: string): string {
  const actions = recap.actions.map(({ text, owner }) => `${text} (${owner || own.noOwner})`)
  const parts = [
    ['Decisions', recap.decisions],
    ['Actions', actions],
    ['Open questions', recap.openQuestions],
  ] as const
  const lines = parts.flatMap(([name, all]) => (all.length > 0 ? `${own.recap[name]}: ${all.join('; ')}` : []))
  return `${own.mailTo(attendees.join(', '), title)}\n\n${[own.mailAbout(title, day), ...lines].join('\n')}`
}
