import './review.late.css'
import { previewHtml } from '#builder/gate/preview'
import { approve, restoreFile } from '#builder/gate/review-actions'
import type { BuildJob, ChecklistItem } from '#builder/job-record'
import { isAsChecked } from '#builder/verify'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { closeSheet132, confirmDlg132, openSheet132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { onPress } from '#kit/page'
import { showInFrame } from '#render/frame'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'

/**
 * Shows what a build has become: its page, to be used, what was asked for and whether it is there, and earlier versions
 * of its files. From here the user takes it, has it repaired, or puts a file back.
 */
export function openReview(chat: Chat): void {
  const { buildJob: job } = chat
  if (!job) return
  const page = previewHtml(job, `review_${job.jobId20 ?? ''}`, true)
  const view = openSheet132(job.projectName || 'Your project', reviewOf(job, page !== null), true)
  const frame = view?.querySelector('iframe')
  if (frame && page) showInFrame(frame, page)
  if (!view) return
  const isStillIt = () => state.chats[chat.id]?.buildJob === job
  onPress(view.querySelector<HTMLElement>('.build-review')!, {
    'data-approve': () => isStillIt() && void take(chat, job),
    'data-repair': () => {
      if (!isStillIt()) return
      closeSheet132()
      void late.handleJobCommand20?.({ kind: 'repair' }, chat)
    },
    'data-restore': (path, button) => {
      const version = button.parentElement?.querySelector('select')?.value
      if (version && isStillIt()) void putBack(chat, path, version)
    },
  })
}

async function take(chat: Chat, job: BuildJob): Promise<void> {
  const isBlocked = !job.ready75?.pass
  const why = job.runtimeChecks20?.reason || 'A check of the project has failed.'
  if (isBlocked && !(await confirmDlg132('Take it as it is?', why, 'Create ZIP', 'primary'))) return
  closeSheet132()
  if (!(await approve(chat, isBlocked))) notify20('fail', 'The project is still being worked on.')
}

async function putBack(chat: Chat, path: string, version: string): Promise<void> {
  closeSheet132()
  const problem = await restoreFile(chat, path, version)
  if (problem) return void notify20('fail', `${path} was not restored: ${problem}.`)
  if (state.currentChatId === chat.id && chat.buildJob && !isInFlightJobStatus1(chat.buildJob.status)) openReview(chat)
}

function reviewOf(job: BuildJob, hasPage: boolean): Markup {
  const { scopeChecklist20: items, readBack116: found, ready75: ready, completionPosted, status } = job
  const isBlocked = status === 'gate-blocked'
  const issues = found?.issues.slice(0, 8) ?? []
  const isKnown = Boolean(job.runtimeChecks20) && isAsChecked(job)
  const isTakeable = !completionPosted && (ready?.pass === true || isBlocked)
  return html`<div class="build-review">
    <p class="setting-note">${stateOf(job)}</p>
    ${
      hasPage
        ? html`<iframe title="Build preview"></iframe><p class="setting-note">You can use it here. It has no connection, and what it stores is gone when you close this.</p>`
        : html`<p class="setting-note">This project has no page to show here.</p>`
    }
    ${
      (isTakeable || isBlocked) &&
      html`<div class="build-review-ends">
      ${isBlocked && html`<button type="button" class="button primary" data-repair>Repair it</button>`}
      ${isTakeable && html`<button type="button" class="button${!isBlocked && ' primary'}" data-approve>${isBlocked ? 'Take it as it is' : 'Approve and create ZIP'}</button>`}
    </div>`
    }
    ${isKnown && items && items.length > 0 && section('What you asked for', html`<ul>${items.map(itemRow)}</ul>`)}
    ${isKnown && issues.length > 0 && section('Worth a look', html`<ul>${issues.map((issue) => html`<li>${issue}</li>`)}</ul>`)}
    ${versionsOf(job)}
  </div>`
}

const section = (title: string, content: Markup) => html`<section><h3>${title}</h3>${content}</section>`

function stateOf(job: BuildJob): string {
  const { ready75: ready, runtimeChecks20: tried, status, completionPosted } = job
  if (status === 'gate-blocked') return tried?.reason || 'A check has failed. All files are kept.'
  if (!isAsChecked(job)) return 'It was not checked since it has changed.'
  if (tried?.status === 'pass')
    return completionPosted
      ? 'It was tried out, and nothing failed.'
      : 'It was tried out, and nothing failed. Take it when you like it.'
  if (tried?.status === 'not-run')
    return `It could not be tried out by itself: ${tried.reason || 'there was nothing to try.'}`
  return ready?.pass ? 'Its files were checked.' : 'A check has failed. All files are kept.'
}

function itemRow({ text, status, reason }: ChecklistItem): Markup {
  const isThere = status === 'pass'
  return html`<li class="${isThere ? 'is-there' : ''}"><span aria-hidden="true">${isThere ? '✓' : '?'}</span> <span dir="auto">${text}${
    !isThere && html`<small>Not confirmed: ${reason}</small>`
  }</span></li>`
}

function versionsOf({ fileHistory20: history = {}, files = {} }: BuildJob): Markup | false {
  const paths = Object.keys(history)
    .filter((path) => history[path]!.some(({ content }) => content !== (files[path] ?? null)))
    .toSorted()
  if (paths.length === 0) return false
  const time = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
  return section(
    'Earlier versions of files',
    html`${paths.map((path) => {
      const versions = history[path]!.filter(({ content }) => content !== (files[path] ?? null)).toReversed()
      const options = versions.map(
        ({ id, at, content, reason }) =>
          html`<option value="${id}">${time.format(at)} · ${content === null ? 'file absent' : reason || 'saved version'}</option>`,
      )
      return html`<div class="build-version"><b>${path}</b><select class="input" aria-label="Saved versions of ${path}">${options}</select><button type="button" class="button" data-restore="${path}">Restore this file</button></div>`
    })}`,
  )
}
