/*
 * Draws the recorded meetings as a list that a search narrows, with at most one of them unfolded
 * to its recap and transcript. Which one is open and what is searched for are kept in two
 * variables of the module: presses and inputs change them, and the next call of draw reads them.
 * The meetings themselves stay in the shared state, and deleting one goes through change.
 */
import type { Meeting } from '#core/records'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/changes'
import { dayInWords } from '#memory/days'
import { deleteMeeting, recapParts } from '#memory/meetings'
import { emptyLine, firstOf, line, listTop, recordButton, showMore, startAnew } from '#memory/record-list'
import { holdsWords, searchForm, searchWords } from '#rules/words'

/**
 * A single id, so opening one meeting folds up the one before; null means that none is open.
 */
let open: string | null = null
let query = ''

/** Opens it with the next drawing. */
export function showMeeting(id: string): void {
  open = id
}

export function draw(): Markup {
  const words = searchWords(query)
  // No words let every meeting pass. Attendees and dates aren't searched, so a name that stands
  // only among the attendees finds nothing.
  const wanted = state.meetings105.list.filter(
    ({ title, transcript }) => words.length === 0 || holdsWords(searchForm(`${title} ${transcript}`), words),
  )
  return html`
    <p class="setting-note">Tell a chat what was said, as in “Record the meeting Project sync: we agreed to ship on Friday”, and ask later what was decided.</p>
    ${state.meetings105.list.length > 0 && listTop({ id: 'meetingSearch', query, label: 'Search meetings', placeholder: 'Search meetings…' })}
    <div class="record-part">
      ${
        settingGroup('Meetings', firstOf(wanted, meetingRow)) ??
        emptyLine(query ? `No meeting has “${query}”.` : 'No meetings recorded yet.')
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
    <div>${recordButton('Delete', 'deleteMeeting', meeting.id, 'danger')}</div>
  </div>`
}

export const presses = {
  more: showMore,
  openMeeting(id: string) {
    // With "a" open, pressing "b" gives "b", and pressing "b" again gives null.
    open = open === id ? null : id
  },
  deleteMeeting(id: string) {
    change(['meetings105'], 'Meeting deleted', () => deleteMeeting(state.meetings105, id))
  },
}

export const inputs = {
  search(text: string) {
    query = text
    startAnew()
  },
}

export function closed(): void {
  // The variables outlive the screen: without this, the next visit would begin with the old search
  // and the old meeting unfolded.
  open = null
  query = ''
  startAnew()
}
