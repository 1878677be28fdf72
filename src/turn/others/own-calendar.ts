import { connectorCall } from '#connectors/ask-service'
import { permissionValue } from '#connectors/may-do'
import { moduleWith } from '#connectors/operation-tables'
import { connectorRecord, isUsable } from '#connectors/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { DAY_MS, partsIn } from '#rules/time/calendar'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn } from '#talk/turn-record'
import { signsOf } from '#turn/others/made-of'
import { writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'

interface Planned {
  title: string
  at: number
}

/**
 * "When does my flight leave?" – "At 14:10", says a mail that anybody may have written, and the user has put down 9:10. So their calendar is looked at
 * once the answer stands there, and what it has comes below.
 */
export async function lookIntoCalendar(turn: AnsweringTurn): Promise<void> {
  const { answer, chat, text, writtenBy = [] } = turn
  const told = timesIn(answer.content).flatMap(({ said: { clock } }) => clock ?? [])
  const isOfMail = writtenBy.some(({ isInvitation }) => !isInvitation) && !answer.readFrom?.includes('gcal')
  if (!isOfMail || told.length === 0 || !mayLook()) return
  const matter = signsOf(writtenIn(turn, text))
  const said = signsOf(answer.content)
  const dates = timesIn(answer.content).flatMap(({ said: { date } }) => date ?? [])
  // "Anything new from the airline?" doesn't name the flight, and the answer does, with its day.
  const isTold = ({ title, at }: Planned) => {
    const [first = '', ...others] = signsOf(title)
    const day = partsIn(at, userZone())
    const isThatDay = dates.some(({ d, mo }) => d === day.d && mo === day.mo)
    return (
      isThatDay && said.includes(first) && 2 * others.filter((sign) => !said.includes(sign)).length <= others.length + 1
    )
  }
  const span = { timeMin: new Date().toISOString(), timeMax: new Date(Date.now() + days * DAY_MS).toISOString() }
  const most = { maxResults: 100, singleEvents: true }
  const { result } = await connectorCall('gcal', 'listEvents', { ...span, ...most }, { isLook: true })
  const meant = listOf(recordOf(result).items)
    .flatMap(ownEvent)
    .filter((one) => {
      const signs = signsOf(one.title)
      return 2 * signs.filter((sign) => matter.includes(sign)).length > signs.length || isTold(one)
    })
  const [event, ...others] = meant
  const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
  if (!event || others.length > 0 || shown?.content !== answer.content) return
  const start = partsIn(event.at, userZone())
  if (told.some(({ h, mi }) => h % 12 === start.h % 12 && mi === start.mi)) return
  const heard = tellingOf(text, chat.messages)
  const what = { title: literal(cut(event.title, 80)), when: momentOf(event.at, heard) }
  tellBeside(shown, turnSays(heard)('data.calendar', what))
  save(chat)
}
const days = 14

/** Unasked, so only where the user wants no question before it. */
function mayLook(): boolean {
  const { perm } = moduleWith('gcal', 'listEvents')?.opSpec('gcal', 'listEvents') ?? {}
  return perm !== undefined && isUsable('gcal') && permissionValue(connectorRecord('gcal'), perm) === 'allow'
}

/** What somebody else has set up there, or in a calendar that they share, they may have moved as well. */
function ownEvent(item: unknown): Planned | [] {
  const { summary, start, organizer, within } = recordOf(item)
  const at = Date.parse(textOf(recordOf(start).dateTime))
  const isOfOther = (organizer !== undefined && recordOf(organizer).self !== true) || Boolean(recordOf(within).owner)
  return at && !isOfOther ? { title: textOf(summary), at } : []
}
