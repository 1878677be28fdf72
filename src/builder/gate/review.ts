/*
 * Opens a sheet on a build that did not pass, with the reason, a preview where there is one, and
 * two ways on. The markup comes first; only then can the frame be filled and the presses be bound,
 * as both need elements of the open sheet. Either choice closes the sheet and then acts on the
 * chat.
 */
import './review.late.css'
import { previewHtml } from '#builder/gate/preview'
import { takeAsItIs } from '#builder/gate/review-actions'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { onPress } from '#kit/page'
import { showInFrame } from '#render/sealed-frame'
import { begunLarge } from '#rules/text'

/** Shows what has become of a build whose checks have failed. From here the user has it repaired, or takes it all the same. */
export function openReview(chat: Chat): void {
  const { buildJob: job } = chat
  if (!job) return
  const page = previewHtml(job, `review_${job.jobId20 ?? ''}`, { isSeen: true })
  const view = openSheet132(
    begunLarge(job.projectName || 'your app'),
    html`<div class="build-review">
      <p class="setting-note">${job.runtimeChecks20?.reason || 'A check has failed.'}</p>
      ${page !== null && html`<iframe title="Your app"></iframe>`}
      <div class="build-review-ends">
        <button type="button" class="button primary" data-repair>Repair it</button>
        <button type="button" class="button" data-take>Take it as it is</button>
      </div>
    </div>`,
    true,
  )
  const frame = view?.querySelector('iframe')
  if (frame && page) showInFrame(frame, page)
  // While the sheet is open, the chat may be deleted or get another job. The job in the state is
  // compared by identity with the one shown, so a late press then closes the sheet and does
  // nothing else.
  const then = (act: () => unknown) => () => {
    closeSheet132()
    if (state.chats[chat.id]?.buildJob === job) void act()
  }
  onPress(view!.querySelector<HTMLElement>('.build-review')!, {
    'data-take': then(() => takeAsItIs(chat)),
    'data-repair': then(() => late.handleJobCommand20?.({ kind: 'retry' }, chat)),
  })
}
