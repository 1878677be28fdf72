/*
 * Draws a card for each open shell and handles its buttons and its input line. Cards are built
 * from the shell records, while `answers` holds, by chat id, why the last input was not taken. A
 * press goes through `busy`, which marks its button while the shell is asked; the new output shows
 * when the screen is next drawn.
 */
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { isAble } from '#models/abilities'
import { fmtDur } from '#rules/time/durations'
import { emptyLine, entryButton } from '#settings/status/entries'
import { settledLines } from '#tools/commands/output-and-limits'
import { shellPlace } from '#tools/commands/place'
import { chatOfShell, openShells, type ShellRecord } from '#tools/commands/record'
import { sessionPoll84, sessionSend84, sessionStop84 } from '#tools/commands/shell'

/** What the shell said to the latest try, by chat, until the next one. */
const answers = new Map<string, string>()
const lastLines = 12
const none = 'No shell open — start one by asking Vexora to run a command in a shell.'

export function drawShells(now: number = Date.now()): Markup | null {
  const shells = openShells()
  // Without the ability to run commands the section is left out, but shells already open are still
  // shown so that they can be stopped.
  if (shells.length === 0 && !isAble('commands')) return null
  if (shells.length === 0) return html`<section class="setting-group"><h2>Shell</h2>${emptyLine(none)}</section>`
  return html`<section class="setting-group"><h2>Shell</h2><div class="rows">${shells.map((shell) => shellEntry(shell, now))}</div></section>`
}

function shellEntry(shell: ShellRecord, now: number): Markup {
  const { chatId: id, restarted, updatedAt, lastOutput } = shell
  // Blank space at the end goes first, or empty lines would use up some of the twelve.
  const output = settledLines(lastOutput).trimEnd().split('\n').slice(-lastLines).join('\n')
  const about = [
    shellPlace(shell),
    restarted && 'restarted, anything running did not survive',
    `updated ${fmtDur(now - updatedAt)} ago`,
  ]
  return html`<div class="row status-entry shell-entry" data-key="shell-${id}">
    <span class="row-text" dir="auto">In "${state.chats[chatOfShell(id)]?.title || 'Chat'}" <small>${about.filter(Boolean).join(' · ')}</small></span>
    <span class="status-buttons">${entryButton('Refresh output', 'refreshShell', id)}${entryButton('Wait 10 s', 'waitForShell', id)}${entryButton('Stop', 'stopShell', id)}</span>
    ${output && html`<pre tabindex="0" aria-label="Output">${output}</pre>`}
    <form class="card-line" data-submit="sendToShell" data-id="${id}"><input class="input" name="command" placeholder="Type a command…" aria-label="Send input to the shell" autocomplete="off" autocapitalize="off" spellcheck="false" /><button class="button">Send</button></form>
    ${answers.has(id) && emptyLine(answers.get(id)!)}
  </div>`
}

/** The button says what is being done, until the screen is drawn again. */
async function busy(button: Element | null, label: string, work: () => Promise<unknown>): Promise<void> {
  // The label is read before it is replaced, so that it can be put back.
  const before = button?.textContent ?? ''
  const show = (text: string, isBusy: boolean) => {
    // Without a button the work still runs, just with nothing to show it.
    if (!button) return
    button.textContent = text
    button.toggleAttribute('disabled', isBusy)
  }
  show(label, true)
  // `finally` frees the button after a failure too, and the rejection still reaches the caller.
  await work().finally(() => show(before, false))
}

export const shellPresses = {
  // Asks with a wait of at most 3 seconds, against 10 for the button below.
  refreshShell: (id: string, button: Element) =>
    busy(button, 'Refreshing…', () => sessionPoll84(id, { maxWaitMs: 3000 })),
  waitForShell: (id: string, button: Element) =>
    busy(button, 'Waiting…', () => sessionPoll84(id, { maxWaitMs: 10_000 })),
  stopShell: (id: string, button: Element) => busy(button, 'Stopping…', () => sessionStop84(id)),

  /** The text stays where it is until the shell has taken it. */
  sendToShell(id: string, form: Element) {
    const field = form.querySelector('input')!
    // Blank input sends nothing and leaves the last answer standing. The trimmed text serves this
    // test only; the shell gets the text as typed.
    if (!field.value.trim()) return
    return busy(form.querySelector('button'), 'Sending…', async () => {
      // The old answer goes before the new try, so a success leaves none behind.
      answers.delete(id)
      const sent = await sessionSend84(id, field.value)
      // Leaves before the field is emptied, so the user can send the same text again.
      if (!sent.ok) return answers.set(id, sent.reason || 'The shell did not answer — try again.')
      field.value = ''
      // Fetches what the command has printed so far, waiting up to 3 seconds.
      return sessionPoll84(id, { maxWaitMs: 3000 })
    })
  },
}
