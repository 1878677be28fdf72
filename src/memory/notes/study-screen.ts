/*
 * Draws the list of courses and brings what is typed into the open one back to the state. `draw`
 * builds the rows, with a form under the course whose id is in `open`; `presses` and `inputs`
 * handle what happens in that markup. Adding or opening a course, saving and leaving all go
 * through `saveShown`, and a refusal there leaves the form open with its text. Texts pass
 * `refusedTexts` before `writeCourse` stores them inside `change`. Deleting skips that path, as
 * the typed text goes with its course.
 */
import type { Course } from '#core/records'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { formFor, keptAsDrawn, taken, writtenIn } from '#memory/notes/half-written'
import {
  addCourse,
  type CourseTexts,
  courseFields,
  courseNamed,
  deleteCourse,
  lengthOf,
  longestCourse,
  longestName,
  refusedTexts,
  writeCourse,
} from '#memory/notes/study'
import { emptyLine, line, lineForm, listSearch, listTop, recordButton, takeLine } from '#memory/record-list'
import { excerpt103 } from '#rules/language/words'

const shelf = ['studyShelf91'] as const
const refused = 'Could not save these notes on this device.'

const formId = 'studyForm91'

/**
 * An id and not the record, so each use looks the course up in the state again. With null, or an
 * id that is gone, no form is drawn and `saveShown` has nothing to do.
 */
let open: string | null = null
const search = listSearch()

export function draw(): Markup {
  const { courses } = state.studyShelf91
  const wanted = courses.filter((course) => search.holds(textOf(course)))
  return html`
    <p class="setting-note">Your notes for each course, kept on this device. Ask about coursework in a chat, and Vexora answers from them and compares your draft with the group’s.</p>
    ${lineForm({ submit: 'addCourse', id: '', label: 'A new course…', button: 'Add course', most: longestName })}
    ${courses.length > 1 && listTop({ id: 'studySearch91', query: search.query, label: 'Search all courses', placeholder: 'Search all notes…' })}
    <div id="studyList91" class="record-part">
      ${settingGroup('Courses', wanted.map(courseRow)) ?? emptyLine(search.query ? `No course has “${search.query}”.` : 'Add a course to start saving notes.')}
    </div>`
}

/**
 * The name comes first and a line break parts it from the rest; `courseRow` relies on both to cut
 * the name off again.
 */
const textOf = (course: Course) => [course.name, ...courseFields.map((field) => course[field])].join('\n')

function courseRow(course: Course): Markup {
  const { id, name } = course
  const length = lengthOf(course)
  // For “Biology” the slice starts at 8, past seven letters and the line break, so the excerpt
  // comes from the fields and not from the title.
  const found = search.query.trim() && excerpt103(textOf(course).slice(name.length + 1), search.query)
  const about = line(length > 0 ? `${count(length)} characters` : 'No notes yet', found)
  return html`<div data-key="course ${id}">${actionRow({ title: name, about, press: 'openCourse', id })}${id === open && drawCourse(course)}</div>`
}

function drawCourse(course: Course): Markup {
  const { id } = course
  // The form still on the page is handed over with the record, so that a redraw can keep
  // half-written text.
  const { name, platform, notes, groupDraft, myDraft } = keptAsDrawn(formFor(formId, id), course)
  const area = (field: string, title: string, value: string, rows: number) =>
    html`<label class="field">${title} <textarea class="input" name="${field}" rows="${rows}" dir="auto">${value}</textarea></label>`
  return html`<form class="record-detail" id="${formId}" data-submit="saveCourse" data-id="${id}">
    <label class="field">Course name <input class="input" name="name" value="${name}" maxlength="${longestName}" autocomplete="off" dir="auto" required /></label>
    <label class="field">Course page (optional) <input class="input" name="platform" inputmode="url" value="${platform}" placeholder="https://…" autocomplete="off" /></label>
    ${area('notes', 'Course notes', notes, 10)}
    ${area('groupDraft', 'Group draft', groupDraft, 5)}
    ${area('myDraft', 'My draft', myDraft, 5)}
    <p class="setting-note" id="studyChars76" aria-live="polite">${room()}</p>
    <div class="setting-buttons"><button class="button primary">Save notes</button>${recordButton('Delete course', 'deleteCourse', id, 'danger')}</div>
  </form>`
}

const count = (length: number) => length.toLocaleString('en-GB')

/** Of what is written now, whether or not it's saved. */
function room(): string {
  // Before the form is drawn the stored course is counted; with no course open the count is 0.
  // “Osmosis moves water” alone gives “19 / 15,000 characters”.
  const texts = typed() ?? state.studyShelf91.courses.find(({ id }) => id === open)
  return `${count(texts ? lengthOf(texts) : 0)} / ${count(longestCourse)} characters`
}

function typed(): (CourseTexts & { name: string }) | null {
  const form = formFor(formId, open)
  const course = state.studyShelf91.courses.find(({ id }) => id === open)
  if (!form || !course) return null
  const text = (name: (typeof courseFields)[number] | 'name') => writtenIn(form, name, course[name])
  return {
    name: text('name').trim(),
    platform: text('platform'),
    notes: text('notes'),
    groupDraft: text('groupDraft'),
    myDraft: text('myDraft'),
  }
}

/** True when nothing that was written is left to be lost. */
function saveShown(isAsked = false): boolean {
  const course = state.studyShelf91.courses.find(({ id }) => id === open)
  const texts = typed()
  if (!course || !texts) return true
  // `writeCourse` stores trimmed texts, so the typed ones are trimmed here; else a trailing blank
  // alone would count as a change.
  const isSame = texts.name === course.name && courseFields.every((field) => texts[field].trim() === course[field])
  if (isSame && !isAsked) return true
  // This finds the course itself when its name is kept or differs only in case, hence the
  // comparison below: “biology” may become “Biology”.
  const namesake = courseNamed(state.studyShelf91, texts.name)
  const refusal = !texts.name
    ? 'Type a course name first.'
    : namesake && namesake !== course
      ? 'That course is already saved.'
      : refusedTexts(texts)
  if (refusal) {
    notify20('action', refusal)
    return false
  }
  return change(shelf, `“${texts.name}” saved`, () => {
    course.name = texts.name
    writeCourse(state.studyShelf91, course, texts)
    taken(formFor(formId, course.id))
  })
}

export const presses = {
  addCourse(_: string, form: HTMLElement) {
    // The new course takes the place of the open one, whose text is saved first. If that is
    // refused, nothing is added and the new name stays in its field.
    if (!saveShown()) return
    const name = takeLine(form)
    let made: Course | string = ''
    // The notice is a function because the name is known only once the callback has run.
    const isKept = change(
      shelf,
      () => (typeof made === 'string' ? '' : `“${made.name}” added`),
      () => {
        made = addCourse(state.studyShelf91, name, Date.now())
      },
    )
    // TypeScript doesn't follow the assignment inside the callback and still takes `made` for a
    // string, hence the cast.
    const now = made as Course | string
    if (typeof now === 'string') return void notify20('action', now)
    if (!isKept) return void notify20('fail', refused)
    ;(form as HTMLFormElement).reset()
    open = now.id
  },
  openCourse(id: string) {
    if (saveShown()) open = open === id ? null : id
  },
  saveCourse: () => saveShown(true),
  deleteCourse(id: string) {
    const course = state.studyShelf91.courses.find((one) => one.id === id)
    if (!course) return
    change(shelf, `“${course.name}” deleted`, () => deleteCourse(state.studyShelf91, id))
    open = null
  },
}

/**
 * Does nothing by itself: `room` counts anew in `draw`. `name` has no entry in `inputs`, as
 * `lengthOf` leaves it out.
 */
const counting = () => undefined

export const inputs = {
  search: search.set,
  // The line below the fields counts with each letter.
  platform: counting,
  notes: counting,
  groupDraft: counting,
  myDraft: counting,
}

/** Also whoever leaves without a press on Save keeps what was written; what can't be saved waits here for its writer. */
export function closed(): void {
  // After a refusal `open` stays, so the next `draw` brings the same course back; the search is
  // emptied either way.
  if (saveShown()) open = null
  search.set()
}

/** Opens it with the next drawing. */
export function showCourse(id: string): void {
  open = id
}
