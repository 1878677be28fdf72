/*
 * Runs two dialogs, one that names a project and one that holds its notes. Both open through
 * `show`, which notes the project in `subject`, and close through `hide`, which forgets it again.
 * The save handlers therefore read `subject` first and hide last. Since there is one `subject` and
 * one `lower` for both dialogs, the code counts on one being open at a time.
 */
import { addNamedProject, longestName } from '#chats/lists/projects'
import { state } from '#core/state'
import { save } from '#core/storage'
import { raise } from '#kit/layers'
import { notify20 } from '#kit/notices'
import { byId, isComposing } from '#kit/page'
import { validateRequired177 } from '#kit/required-fields'
import { cut } from '#rules/text'

const longestNotes = 4000

/** The project that the open dialog is about; none while a new one is being named. */
let subject: string | null = null
/**
 * What `raise` gave back for the open dialog. `hide` calls it once and drops it, so hiding a
 * second time doesn't call it again.
 */
let lower: (() => void) | undefined

export function wireProjectDialogs(): void {
  const name = { modal: 'projectModal', ways: ['cancelProjectBtn', 'closeProjectBtn'] }
  const notes = { modal: 'projectNotesModal40', ways: ['cancelProjectNotes40', 'closeProjectNotes40'] }
  for (const { modal, ways } of [name, notes]) {
    for (const way of ways) byId(way).addEventListener('click', () => hide(modal))
    byId(modal).addEventListener('click', (event) => {
      // Clicks inside the dialog bubble up to here too, with another target. Closing on those
      // would end the dialog at the first click into its field.
      if (event.target === byId(modal)) hide(modal)
    })
  }
  byId('confirmProjectBtn').addEventListener('click', confirmProjectModalSave)
  byId('projectNameInput').addEventListener('keydown', (event) => {
    // While a word is being composed, as in Japanese, Enter accepts the word and must not save a
    // half-written name.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    confirmProjectModalSave()
  })
  byId('saveProjectNotes40').addEventListener('click', saveProjectNotes40)
}

export function openProjectModal(): void {
  nameProject(null)
}

export function renameProject(id: string): void {
  if (state.projects[id]) nameProject(id)
}

export function openProjectNotes40(id: string): void {
  const project = state.projects[id]
  if (!project) return
  byId('projectNotesTitle40').textContent = `${project.name || 'Project'} notes`
  // Stored notes beyond the limit are shortened here already, and saving then keeps the shortened
  // text.
  byId<HTMLTextAreaElement>('projectNotesText40').value = cut(project.projectNotes40 ?? '', longestNotes)
  show('projectNotesModal40', id, 'projectNotesText40')
}

function nameProject(id: string | null): void {
  const field = byId<HTMLInputElement>('projectNameInput')
  field.value = state.projects[id ?? '']?.name ?? ''
  setProjectDialogMode(id ? 'rename' : 'create', byId('projectModalTitle'), byId('confirmProjectBtn'))
  show('projectModal', id, field.id)
}

function confirmProjectModalSave(): void {
  const field = byId<HTMLInputElement>('projectNameInput')
  const typed = validateRequired177(field, {
    label: 'project name',
    message: 'Enter a project name first.',
    notify: notify20,
  })
  if (!typed.ok) return
  const project = state.projects[subject ?? '']
  // A project that has vanished while its dialog was open is neither renamed nor added anew:
  // `subject` still holds its id, so both branches are passed over and the dialog just closes.
  if (project) project.name = cut(typed.value, longestName)
  else if (!subject) addNamedProject(typed.value)
  save()
  hide('projectModal')
}

function saveProjectNotes40(): void {
  const project = state.projects[subject ?? '']
  if (project) {
    // Trimmed first, so that blanks at the ends don't count towards the 4000.
    project.projectNotes40 = cut(byId<HTMLTextAreaElement>('projectNotesText40').value.trim(), longestNotes)
    save()
    notify20('done', 'Project notes saved.')
  }
  hide('projectNotesModal40')
}

function show(modal: string, id: string | null, field: string): void {
  subject = id
  byId(modal).classList.remove('hidden')
  // Closing by way of the layer has to go through `hide` as well, or `subject` would outlive the
  // dialog.
  lower = raise(byId(modal), { close: () => hide(modal), focus: byId(field) })
}

/** Every way out leads here, so the next name is never given to the project that was renamed last. */
function hide(modal: string): void {
  byId(modal).classList.add('hidden')
  subject = null
  lower?.()
  lower = undefined
}

export type ProjectDialogMode = 'create' | 'rename'

/** The project dialog serves for both; its heading is also its name for those who can't see it. */
export function setProjectDialogMode(
  mode: string,
  heading: HTMLElement | null,
  submit: HTMLElement | null,
): ProjectDialogMode {
  // Case doesn't matter, and whatever isn't "rename" counts as creating: "Rename" gives 'rename',
  // "anything" gives 'create'.
  const isRename = mode.toLowerCase() === 'rename'
  if (heading) heading.textContent = isRename ? 'Rename Project' : 'Create Project'
  if (submit) submit.textContent = isRename ? 'Save changes' : 'Create'
  return isRename ? 'rename' : 'create'
}
