/*
 * Draws the notes tab and carries out what is pressed in it. Drawing reads `state.notes74` and
 * gives each row and button the name of a press and the note's id; the press finds the note again
 * by that id and alters it inside `change`. Between drawings the module itself remembers just
 * which note is open, so one form for changing a note is shown at a time. What stands in that form
 * is saved by its own button, or by `saveOpenNote` when another note is opened.
 */
import { writeInComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import type { Note } from '#core/records'
import { state } from '#core/state'
import { promptSheet176 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, rowText, rowWithButton, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { formFor, isWriting, keptAsDrawn, taken, writtenIn } from '#memory/notes/half-written'
import { nameByText } from '#memory/notes/note-name'
import {
  besideTitle,
  copyNote,
  liveNotes,
  longestNote,
  longestTitle,
  noteRefusals,
  titleOf,
  writeNote,
} from '#memory/notes/notes'
import { mayHoldOthers } from '#memory/of-others'
import { dayWord, emptyLine, firstOf, line, type Search } from '#memory/record-list'
import { safeHref } from '#render/links'
import { cut, listInLine, oneLine, shorten } from '#rules/text'

/**
 * One id is enough because a single note is open at a time. `saveOpenNote` and the drawing both
 * find the form again by it.
 */
const formId = 'memoryNote74'

/** The note that is read or changed. */
let open: string | null = null

/** Opens it with the next drawing. */
export function showNote(id: string): void {
  open = id
}

export function drawNotes({ query, holds }: Search): (Markup | null)[] {
  // Title, section and text are searched as one string, so a note is also found by the section it
  // is filed under.
  const isWanted = ({ title, text, structure }: Note) => holds(`${title} ${structure} ${text}`)
  const notes = liveNotes(state.notes74).filter(isWanted)
  // `liveNotes` sorts by date, but these keep the order of the list, which is also the order in
  // which `writeNote` lets them go when the shelf is full.
  const trashed = state.notes74.filter((note) => note.trashed && isWanted(note))
  const rows = firstOf(
    notes,
    (note) => {
      const row = actionRow({
        title: titleOf(note),
        about: line(
          dayWord(note.at),
          note.structure,
          note.isSecret ? 'No AI model sees it' : shorten(listInLine(besideTitle(note)), 160),
        ),
        press: 'openNote',
        id: note.id,
      })
      return html`<div data-key="note ${note.id}">${row}${note.id === open && drawNote(note)}</div>`
    },
    open,
  )
  // A search leaves out the form for a new note, and an empty result then names the query instead
  // of inviting to write.
  return [
    query ? null : drawForm(),
    notes.length === 0
      ? emptyLine(query ? `No note has “${query}”.` : 'No notes yet — write one above, or say “Note: …” in a chat.')
      : settingGroup('Notes', rows),
    settingGroup(
      'Thrown away',
      trashed.map((note) =>
        rowWithButton(
          html`<div class="row">${rowText({ title: titleOf(note), about: shorten(oneLine(note.text), 80) })}</div>`,
          { label: 'Put back', about: titleOf(note), press: 'untrashNote', id: note.id },
        ),
      ),
      'They make way when the shelf is full.',
    ),
  ]
}

function drawForm(): Markup {
  return html`<form id="memoryNoteForm74" class="setting-form" data-key="note form" data-submit="addNote">
    <input class="input" name="title" maxlength="${longestTitle}" placeholder="Title (optional)" aria-label="Note title" autocomplete="off" dir="auto" />
    <textarea class="input" name="text" rows="4" maxlength="${longestNote}" placeholder="Write a note to keep here…" aria-label="Note text" dir="auto"></textarea>
    <div><button class="button primary">Save note</button></div>
  </form>`
}

function drawNote(note: Note): Markup {
  // The first five are taken before they are checked, so a link that `safeHref` turns down leaves
  // a gap and no sixth one moves up.
  const links = note.links.slice(0, 5).flatMap((link) => safeHref(link) ?? [])
  const button = (label: string, press: string, look = '') =>
    html`<button type="button" class="button ${look}" data-press="${press}" data-id="${note.id}">${label}</button>`
  const { title, text } = keptAsDrawn(formFor(formId, note.id), note)
  return html`<form class="record-detail" id="${formId}" data-submit="editNote" data-id="${note.id}">
    <input class="input" name="title" maxlength="${longestTitle}" value="${title}" placeholder="Title" aria-label="Title of this note" autocomplete="off" dir="auto" />
    <textarea class="input" name="text" rows="8" maxlength="${longestNote}" aria-label="Text of this note" dir="auto">${text}</textarea>
    ${note.summary && html`<p class="setting-note" dir="auto">${cut(note.summary, 200)}</p>`}
    ${links.map((link) => html`<a href="${link}" target="_blank" rel="noopener noreferrer">${shorten(link, 41)}</a>`)}
    <div class="setting-buttons">
      <button class="button primary">Save</button>
      ${button('Use in chat', 'useNote')} ${button('Move', 'moveNote')} ${button('Copy', 'copyNote')}
      ${button('Throw away', 'trashNote')} ${button('Delete', 'deleteNote', 'danger')}
    </div>
  </form>`
}

const noteOf = (id: string) => state.notes74.find((note) => note.id === id)

/** The note may have gone in another tab. */
const withNote = (act: (note: Note) => unknown) => (id: string) => {
  // The note is looked up at the press, not kept from the drawing. What `act` gets is the object
  // in the list itself, so assigning to it changes the state; for an id that is gone nothing
  // happens.
  const note = noteOf(id)
  return note && act(note)
}

const typed = (element: HTMLElement) => {
  // The keys are the `name` attributes of the fields in `drawForm`. A field that isn't there gives
  // null, which becomes an empty string.
  const data = new FormData(element as HTMLFormElement)
  return { title: String(data.get('title') ?? ''), text: String(data.get('text') ?? '') }
}

/** Whoever goes on to something else without a press on Save has written all the same. */
export function saveOpenNote(): void {
  const form = formFor(formId, open)
  // This is the same path as a press on Save, so an empty text is refused here too, and a
  // successful save sets `open` to null.
  if (form && isWriting(form)) notePresses.editNote(open!, form)
}

/**
 * The keys are the names that the markup gives in `data-press`, `data-submit` and `press`; whoever
 * renames one has to rename it there as well.
 */
export const notePresses = {
  openNote(id: string) {
    // Read before saving, because `editNote` sets `open` to null. Without it, a press on the open
    // note “n1” would compare null with “n1” and open it again instead of closing it.
    const before = open
    saveOpenNote()
    open = before === id ? null : id
  },
  addNote(_: string, form: HTMLElement) {
    // Begins as a refusal, so that `outcome` has a value even if the callback below hasn't run.
    let outcome: ReturnType<typeof writeNote> = { refusal: 'no-text' }
    // A function and not a text, since only `writeNote` finds out whether the note is new or was
    // added to one of the same title.
    const tell = () => {
      if ('refusal' in outcome) return ''
      return outcome.isNew ? 'Note saved' : `Added to “${titleOf(outcome.note)}”`
    }
    const isKept = change(['notes74'], tell, () => {
      outcome = writeNote(state.notes74, typed(form), Date.now())
    })
    // The form is emptied only when the note was written and kept. After a refusal, what was typed
    // stays there to be shortened or tried again.
    if ('refusal' in outcome) notify20('action', noteRefusals[outcome.refusal])
    else if (isKept) (form as HTMLFormElement).reset()
  },
  editNote(id: string, form: HTMLElement) {
    const note = noteOf(id)
    if (!note) return
    const [written, text] = [writtenIn(form, 'title', note.title), writtenIn(form, 'text', note.text)]
    // What is called by its text would go on telling what it said before.
    // “14 Harbour Street (Gmail)” is called so without its place.
    const names = [note.text, note.text.replace(/\s\([^()\n]+\)$/, '')].map(nameByText)
    // A title follows the text only if it was left alone and came from the text. With “Buy tiles”
    // as both title and text, changing the text to “Buy paint” renames the note “Buy paint”; a
    // title typed by hand stays.
    const isNamedByText = written === note.title && names.includes(written)
    const title = isNamedByText ? nameByText(text) : written
    // Returns before `change`, so the old text is kept and the form stays open.
    if (!text.trim()) return void notify20('action', 'An empty note says nothing — delete it instead.')
    change(['notes74'], `“${title.trim() || 'Note'}” saved`, () => {
      // The new date brings the note to the top, as `liveNotes` sorts by it.
      Object.assign(note, { title: title.trim(), text: cut(text.trim(), longestNote), at: Date.now() })
      taken(form)
    })
    open = null
  },
  useNote: withNote((note) => {
    const { text } = note
    late.closeSettings76?.()
    // The title is judged along with the text, though only the text goes into the composer: a name
    // in the title may tell that the text is about somebody else.
    writeInComposer(text, mayHoldOthers(`Note ${titleOf(note)}\n${text}`) ? 'unknown' : 'typed')
  }),
  moveNote: withNote(async (note) => {
    const where = await askWhere('Move', note)
    // An empty answer means that the question was called off, and nothing is moved. Moving counts
    // as a change and renews the date, while `copyNote` leaves the original as it was.
    if (where) change(['notes74'], `Moved to ${where}`, () => Object.assign(note, { structure: where, at: Date.now() }))
  }),
  /** A second note, in another section. Nothing goes to the clipboard. */
  copyNote: withNote(async (note) => {
    const where = await askWhere('Copy', note)
    if (where) change(['notes74'], `Copied to ${where}`, () => copyNote(state.notes74, note, where, Date.now()))
  }),
  trashNote: withNote((note) =>
    change(['notes74'], `“${titleOf(note)}” thrown away`, () => Object.assign(note, { trashed: true })),
  ),
  untrashNote: withNote((note) =>
    change(['notes74'], `“${titleOf(note)}” is back`, () => Object.assign(note, { trashed: false })),
  ),
  deleteNote: withNote((note) =>
    change(['notes74'], `“${titleOf(note)}” deleted`, () => {
      // Takes the note out of the list altogether, where `trashNote` only marks it and
      // `untrashNote` can bring it back.
      state.notes74 = state.notes74.filter((one) => one !== note)
    }),
  ),
}

async function askWhere(verb: 'Move' | 'Copy', note: Note): Promise<string> {
  const where = await promptSheet176(`${verb} “${shorten(titleOf(note), 40)}”`, {
    label: 'To a section or folder',
    maxlength: longestTitle,
    initial: note.structure,
    confirmLabel: verb,
    requireNonEmpty: true,
    emptyMessage: 'Name a section or folder.',
  })
  // A question that was called off gives an empty string, which both callers take as “do nothing”.
  return cut(where?.trim() ?? '', longestTitle)
}
