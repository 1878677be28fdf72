/*
 * Opens a sheet in which the user describes a problem, and puts a plain-text report on the
 * clipboard. Opening wires the buttons; copying looks the text field up again by its id, so it
 * takes what stands there at the click. An empty description or a failed copy leaves the sheet
 * open, with the text still in it.
 */
import { copyText } from '#kit/clipboard'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { cut } from '#rules/text'
import { versionLine } from '#settings/version-line'

/** Shows what a report would say, for the user to copy: nothing is sent. */
export function openProblemReport(text = ''): void {
  const body = openSheet132(
    'Report a problem',
    html`<div class="sheet-text"><p>Describe what happened. Review the report before copying it; it is not sent automatically.</p>
      <textarea id="problemReportText76" class="input" rows="5" maxlength="3000" placeholder="What happened, and what did you expect?" aria-label="What happened" dir="auto">${text}</textarea></div>
      <div class="dialog-buttons">
        <button type="button" class="button" data-cancel>Cancel</button>
        <button type="button" class="button primary" data-copy>Copy report</button>
      </div>`,
  )
  body?.querySelector('[data-cancel]')?.addEventListener('click', closeSheet132)
  body?.querySelector('[data-copy]')?.addEventListener('click', copyProblemReport76)
  byId('problemReportText76').focus()
}

async function copyProblemReport76(): Promise<void> {
  const field = byId<HTMLTextAreaElement>('problemReportText76')
  const what = field.value.trim()
  // The text is trimmed first, so spaces alone count as empty.
  if (!what) {
    notify20('action', 'Describe the problem first.')
    return field.focus()
  }
  // `onLine` tells only that the browser sees a network, not that the relay can be reached.
  const { onLine, userAgent } = navigator
  const report = [
    'Vexora problem report',
    versionLine('Version:'),
    `Connection: ${onLine ? 'online' : 'offline'}`,
    `Browser: ${cut(userAgent, 300) || 'Not available'}`,
    '',
    'What happened:',
    what,
  ]
  // The sheet closes only once the copy is confirmed; closing it earlier would take the typed text
  // away when copying fails.
  if (await copyText(report.join('\n'))) {
    closeSheet132()
    notify20('Report copied. Review it before sharing.')
  } else notify20('fail', 'Could not copy the report.')
}
