/*
 * Opens the sheets in which a user reverts a build, reviews its changes or deletes one step of a
 * message, and also brings a reverted change back. Reverting and deleting take the same path: the
 * sheet collects a choice, a helper applies it to the chat, and the chat is saved only if the
 * helper reports a result. Reverting and restoring first refuse while the chat is building. The
 * review keeps its state in one module variable instead, and its buttons change that state and
 * draw the whole sheet again.
 */
import { isBuilding } from '#builder/job/lock'
import './revert.late.css'
import type { DiffEntry } from '#agents/runtime/diffs'
import { r6TurnDiffLine20 } from '#builder/finished/changes-of-build'
import {
  deleteMessagePart132,
  revertFiles,
  revertMessageStaged132,
  reviewFiles,
  unrevertMessage131,
} from '#builder/finished/revert'
import { takeAway } from '#builder/finished/undo'
import { hasProject } from '#builder/plan/requirements'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { closeSheet132, openSheet132, toast132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { onPress } from '#kit/page'
import { cut } from '#rules/text'

/**
 * Only a count of 1 drops the plural: "1 file", but "0 files" and "3 files".
 */
const filesIn = (count: number) => `${count} file${count === 1 ? '' : 's'}`

/** Which files go back to how they were before the build is for the user to say. */
export function revertStage132(chat: Chat, message: Message): void {
  if (isBeingBuilt(chat)) return
  const title = 'Revert this build'
  const files = revertFiles(chat, message)
  // No list at all opens nothing, whereas an empty list gets a sheet that says there is nothing to
  // revert.
  if (!files) return
  if (files.length === 0) {
    const nothing = 'Nothing to revert — the files already match how they were before this build.'
    openSheet132(title, html`<p class="setting-note">${nothing}</p>`)
    return
  }
  const sheet = openSheet132(
    title,
    html`<form class="build-changes">
      <p class="setting-note">Uncheck a file to keep its current version. The rest go back to how they were before this build.</p>
      ${files.map((file) => html`<label class="build-file"><input type="checkbox" name="path" value="${file.path}" checked /> ${headOf(file)}</label>`)}
      <div class="dialog-buttons">
        <button type="button" class="button" data-cancel>Cancel</button>
        <button class="button primary">Revert selected</button>
      </div>
    </form>`,
  )
  const form = sheet?.querySelector('form')
  if (!form) return
  // Cancel has type "button", so it closes without submitting. The other button has no type and
  // therefore submits the form.
  onPress(form, { 'data-cancel': closeSheet132 })
  form.onsubmit = (event) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // Asked a second time because a build may have started while the sheet stood open.
    if (isBeingBuilt(chat)) return
    // Form data holds checked boxes only, so an unchecked file is missing from these paths and
    // keeps its current version.
    const result = revertMessageStaged132(chat, message, new FormData(form).getAll('path').map(String))
    closeSheet132()
    if (!result) return
    const said = `${filesIn(result.changed)} went back to how they were before that change. Its “Restore” brings it back.`
    save(chat)
    // Before the first build there was no app.
    void (hasProject(chat) ? late.deliverBuild?.(chat, chat.buildJob!, { said }) : takeAway(chat, chat.buildJob!))
    void late.buildRefresh?.(chat.id)
    toast132({ message: `Reverted ${filesIn(result.changed)}`, variant: 'success' })
  }
}

/** Files that change under a run would be mixed with what it writes. */
function isBeingBuilt(chat: Chat): boolean {
  const isBusy = isBuilding(chat)
  // The check tells the user itself, so callers simply return when it is true.
  if (isBusy) toast132({ message: 'This build is being worked on right now. Stop it first, or wait until it is done.' })
  return isBusy
}

function headOf({ path, kind, added, removed }: DiffEntry): Markup {
  return html`<span class="build-path">${path}</span> <small>${kind} +${added.length} / -${removed.length}</small>`
}

/** The way back from there. */
export function restoreBuild(chat: Chat, message: Message): void {
  // The order matters: while a build runs, the left side is true and the change is not touched.
  if (isBeingBuilt(chat) || !unrevertMessage131(chat, message)) return
  save(chat)
  void late.deliverBuild?.(chat, chat.buildJob!, { said: 'That change is back.' })
  void late.buildRefresh?.(chat.id)
}

const firstFiles = 5

/** One at a time for the page; it begins anew each time that it is opened. */
interface Review {
  chat: Chat
  message: Message
  files: DiffEntry[]
  summary: string | null
  isSplit: boolean
  showsAll: boolean
}
let review: Review | undefined

export function openDiffReview132(chat: Chat, message: Message): void {
  const files = reviewFiles(chat, message)
  if (!files) return
  const summary = chat.buildJob ? r6TurnDiffLine20(chat.buildJob) : null
  review = { chat, message, files, summary, isSplit: false, showsAll: false }
  renderDiffReview132()
}

export function renderDiffReview132(): void {
  if (!review) return
  const { message, files, summary, isSplit, showsAll } = review
  // With 8 files, 5 are shown and the button offers the other 3. Once showsAll is set, nothing
  // remains and the button goes.
  const shown = showsAll ? files : files.slice(0, firstFiles)
  const more = files.length - shown.length
  // The name is both the label and the value that the press handler compares with "Split", so
  // changing the label alone would break the switch.
  const mode = (name: string, isOn: boolean) =>
    html`<button type="button" class="button${isOn && ' primary'}" data-mode="${name}" aria-pressed="${String(isOn)}">${name}</button>`
  const sheet = openSheet132(
    'Review changes',
    html`<div class="build-changes">
      ${summary && html`<p class="setting-note">${summary}</p>`}
      <div class="build-modes">
        ${mode('Unified', !isSplit)}${mode('Split', isSplit)}
        <button type="button" class="button" data-reviewed ${message.diffReviewed132 && html`disabled`}>${message.diffReviewed132 ? 'Reviewed ✓' : 'Mark reviewed'}</button>
      </div>
      ${files.length === 0 && html`<p>No files changed in this build.</p>`}
      ${shown.map((file, place) => html`<details ${place === 0 && html`open`}><summary>${headOf(file)}</summary>${isSplit ? inColumns(file) : inOne(file)}</details>`)}
      ${more > 0 && html`<button type="button" class="button" data-all>Show more changes (${more})</button>`}
    </div>`,
    true,
  )
  const view = sheet?.querySelector<HTMLElement>('.build-changes')
  if (!view) return
  onPress(view, {
    'data-mode': (name) => again({ isSplit: name === 'Split' }),
    'data-all': () => again({ showsAll: true }),
    'data-reviewed': () => {
      // The mark is kept on the message rather than in the review state, so it is still there when
      // the review is opened again.
      message.diffReviewed132 = { at: Date.now() }
      save(review?.chat)
      again({})
    },
  })
}

/**
 * Merges the change into the current review and redraws. An empty change only redraws, which is
 * how a fresh "Reviewed" mark comes to show.
 */
function again(change: Partial<Review>): void {
  if (review) Object.assign(review, change)
  renderDiffReview132()
}

/**
 * An empty list gives false instead of an empty block, so a file with additions only shows no
 * removed part.
 */
const lines = (texts: readonly string[], mark: string, kind: 'gone' | 'new') =>
  texts.length > 0 && html`<pre class="lines-${kind}">${texts.map((text) => mark + text).join('\n')}</pre>`

const onlyMoved = html`<p class="setting-note">The same lines in another order.</p>`

const inOne = ({ added, removed }: DiffEntry): Markup =>
  added.length + removed.length === 0 ? onlyMoved : html`${lines(removed, '− ', 'gone')}${lines(added, '+ ', 'new')}`

/**
 * Each side lists just its own removed or added lines, and rows are not paired across the columns.
 * The headings tell the sides apart, so the lines carry no sign.
 */
const inColumns = ({ added, removed }: DiffEntry): Markup =>
  added.length + removed.length === 0
    ? onlyMoved
    : html`<div class="build-columns"><section><h3>Before</h3>${lines(removed, '', 'gone')}</section><section><h3>After</h3>${lines(added, '', 'new')}</section></div>`

/**
 * Shortens only what is displayed; the deletion goes by the step's place, not by its text.
 */
const longestStep = 120

/** For a call that went wrong, or a step that tells too much. */
export function openPartDelete132(chat: Chat, message: Message): void {
  const { steps = [] } = message
  const title = 'Delete one step'
  if (steps.length === 0) {
    openSheet132(title, html`<p class="setting-note">This message has no steps to delete.</p>`)
    return
  }
  const rows = steps.map(
    (step, place) =>
      html`<li><span dir="auto">${cut(step, longestStep)}</span><button type="button" class="button" data-step="${place}" aria-label="Delete ${cut(step, longestStep)}">Delete</button></li>`,
  )
  const sheet = openSheet132(
    title,
    html`<div class="build-changes">
      <p class="setting-note">Delete one step from this turn. The rest of the message stays.</p>
      <ul class="build-steps">${rows}</ul>
    </div>`,
  )
  const view = sheet?.querySelector<HTMLElement>('.build-changes')
  if (!view) return
  onPress(view, {
    'data-step': (place) => {
      // The place comes back from the attribute as text, hence the conversion to a number.
      const isGone = deleteMessagePart132(chat, message, Number(place))
      // Closed after each press because the buttons hold places from when the list was drawn. Once
      // step 1 is removed from a list, the former step 2 stands at place 1, and an old button
      // would point to the wrong step.
      closeSheet132()
      if (!isGone) return
      save(chat)
      toast132({ message: 'Step deleted', variant: 'success' })
    },
  })
}
