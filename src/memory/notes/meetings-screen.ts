import { takeToChat } from '#chats/chat'
import type { Meeting } from '#core/records'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { dayInWords, todayKey104, validDay } from '#memory/log/days'
import { composeFollowUp105, deleteMeeting, type Recorded, recapParts, recordMeeting } from '#memory/notes/meetings'
import { emptyLine, firstOf, line, listSearch, listTop, recordButton, showMore, takeLine } from '#memory/record-list'

let open: string | null = null
const search = listSearch()

/** Opens it with the next drawing. */
export function showMeeting(id: string): void {
  open = id
}

export function draw(): Markup {
  const wanted = state.meetings105.list.filter(({ title, transcript }) => search.holds(`${title} ${transcript}`))
  return html`
    <p class="setting-note">Write down what was said, or tell a chat: “Record the meeting Project sync: we agreed to ship on Friday”. Ask later what was decided.</p>
    <form class="setting-form" data-key="new meeting" data-submit="addMeeting">
      <div class="key-field">
        <input class="input" name="title" maxlength="120" placeholder="Which meeting?" aria-label="Title of the meeting" autocomplete="off" dir="auto" />
        <input class="input" type="date" name="date" value="${todayKey104()}" aria-label="Day of the meeting" />
      </div>
      <textarea class="input" name="text" rows="4" placeholder="What was said? “Attendees: …” and “Action: …” are told apart by their lines." aria-label="What was said" dir="auto"></textarea>
      <div><button class="button primary">Record it</button></div>
    </form>
    ${state.meetings105.list.length > 0 && listTop({ id: 'meetingSearch', query: search.query, label: 'Search meetings', placeholder: 'Search meetings…' })}
    <div class="record-part">
      ${
        settingGroup('Meetings', firstOf(wanted, meetingRow, open)) ??
        emptyLine(search.query ? `No meeting has “${search.query}”.` : 'No meetings recorded yet.')
      }
    </div>`
}

function meetingRow(meeting: Meeting): Markup {
  const { id, title, date, attendees } = meeting
  const about = line(dayInWords(date), attendees.join(', '))
  return html`<div data-key="meeting ${id}">${actionRow({ title, about, press: 'openMeeting', id })}${id === open && drawMeeting(meeting)}</div>`
}

function drawMeeting(meeting: Meeting): Markup {
  const parts = recapParts(meeting).map(
    ([name, lines]) => html`<h3>${name}</h3><ul>${lines.map((one) => html`<li dir="auto">${one}</li>`)}</ul>`,
  )
  return html`<div class="record-detail">
    ${parts}
    <h3>All that was noted</h3>
    <p class="as-written" dir="auto">${meeting.transcript}</p>
    <div class="setting-buttons">
      ${meeting.attendees.length > 0 && recordButton('Write a follow-up', 'followUp', meeting.id)}
      ${recordButton('Delete', 'deleteMeeting', meeting.id, 'danger')}
    </div>
  </div>`
}

export const presses = {
  more: showMore,
  /** A title that is there already gets what was said as well. */
  addMeeting(_: string, element: HTMLElement) {
    const form = element as HTMLFormElement
    const [title = '', date = '', text = ''] = ['title', 'date', 'text'].map((name) => takeLine(form, name))
    if (!text) return void notify20('action', 'Write down what was said first.')
    const day = validDay(date) || todayKey104()
    let made: Recorded = { refusal: '' }
    const isKept = change(
      ['meetings105'],
      () => ('refusal' in made ? '' : made.isNew ? 'Meeting recorded' : 'Added to the meeting'),
      () => {
        made = recordMeeting(
          state.meetings105,
          { title: title || `Meeting ${dayInWords(day)}`, date: day, text },
          Date.now(),
        )
      },
    )
    const now = made as Recorded
    if ('refusal' in now) return void notify20('action', now.refusal)
    if (!isKept) return
    form.reset()
    open = now.meeting.id
  },
  /** It's a message that the user looks over and sends. */
  followUp(id: string) {
    const meeting = state.meetings105.list.find((one) => one.id === id)
    if (!meeting) return
    const message = composeFollowUp105(meeting)
    // Others have spoken there.
    takeToChat(message, meeting.title, message.slice(message.indexOf('\n\n')))
  },
  openMeeting(id: string) {
    open = open === id ? null : id
  },
  deleteMeeting(id: string) {
    change(['meetings105'], 'Meeting deleted', () => deleteMeeting(state.meetings105, id))
  },
}

export const inputs = {
  search: search.set,
}

export function closed(): void {
  open = null
  search.set()
}
