/*
 * Draws the commands of an assistant's message as a terminal, or the question whether a command
 * may run while there are no runs yet. The piece is drawn from the message's fields, with controls
 * that follow each run's state. While output comes in, showOutput writes straight into the last
 * screen of the drawn row instead of drawing it anew. Both ways take their text from shownOutput.
 */
import { messageKey } from '#chats/message'
import type { CommandAsk, CommandRun } from '#chats/messages/message-fields'
import { addPieces, addPresses, whenRowStands } from '#chats/messages/row-parts'
import { type ChatsSays, chatsSays } from '#chats/says'
import type { Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { isComposing } from '#kit/page'
import { copyWithMark } from '#render/code'

addPieces({
  terminal(message, chat) {
    const { role, terminal = [], commandAsk } = message
    if (role !== 'assistant' || !(terminal.length > 0 || commandAsk)) return null
    const words = chatsSays(chat, message)
    // Runs win over the question. Without runs, the check above has made sure that commandAsk is
    // there.
    return terminal.length > 0 ? output(terminal, words) : question(commandAsk!, words)
  },
})

/**
 * The copy button carries the place of its run in the list, by which the press handler below finds
 * it again; a run without output gets no such button. Controls appear only while a run has a
 * state.
 */
function output(runs: readonly CommandRun[], words: ChatsSays): Markup {
  return html`<details class="terminal" open><summary>${icon('code')} ${words('button.output')}</summary>${runs.map(
    (run, place) =>
      html`<div class="terminal-line">$ ${readableCommand(run.cmd)}</div><div class="code-wrap terminal-screen"><pre tabindex="0">${shownOutput(run, words('button.noOutput'))}</pre>${
        run.out &&
        html`<button type="button" class="icon-button" data-copy-output="${place}" aria-label="Copy output" title="Copy output">${icon('copy')}</button>`
      }</div>${run.state && controls(run, words)}`,
  )}</details>`
}

/**
 * A run left in the background gets a note and no stop button, a running one can be stopped, and
 * any other state is taken as waiting for input, with a field to answer in.
 */
function controls({ state }: CommandRun, words: ChatsSays): Markup {
  const stop = html`<button type="button" class="button quiet" data-shell-stop>${icon('stop')} ${words('button.stop')}</button>`
  if (state === 'left') return html`<p class="card-note">${words('button.inBackground')}</p>`
  if (state === 'running')
    return html`<div class="card-line terminal-state"><span class="card-note">${words('button.running')}</span>${stop}</div>`
  return html`<div class="card-line terminal-state"><input class="input" placeholder="${words('button.answer')}" aria-label="${words('button.answer')}" autocomplete="off" autocapitalize="off" spellcheck="false" enterkeyhint="send" data-shell-text><button type="button" class="button primary" data-shell-answer>${words('button.send')}</button>${stop}</div>`
}

function question({ answer }: CommandAsk, words: ChatsSays): Markup {
  if (answer)
    return html`<p class="card-note">${answer === 'yes' ? words('button.saidYes') : words('button.wasNotRun')}</p>`
  return html`<div class="card command-ask"><div class="card-buttons"><button type="button" class="button primary" data-command-yes>${words('button.runIt')}</button><button type="button" class="button" data-command-no>${words('button.dontRun')}</button></div></div>`
}

/**
 * While a run has a state, its bare output is shown. After that, empty output gives way to the
 * words in none, and a known exit code is added: "ok" with code 1 becomes "ok" and "[exit 1]" on
 * the next line. Code 0 is shown as well.
 */
function shownOutput({ out, code, state }: CommandRun, none: string): string {
  const shown = (out ?? '').trimEnd()
  if (state) return shown
  return `${shown || none}${code === undefined || code === null ? '' : `\n[exit ${code}]`}`
}

/** A script goes to the shell in a form that no one can read, and is shown by its name. */
export function readableCommand(command: string): string {
  // "printf %s QQ== | base64 -d > /tmp/main.py && python /tmp/main.py" becomes "python
  // /tmp/main.py". The front is cut only where the rest does nothing but run that same file; other
  // commands stay whole.
  return command.replace(/^printf %s [\w+/=]+ \| base64 -d > (\/tmp\/main\.\w+) && (?=\w+ \1$)/, '')
}

addPresses({
  'data-copy-output': ({ value, message, element }) => {
    const run = message.terminal?.[Number(value)]
    // The full output is preferred, so the copy can hold more than the screen shows.
    if (run) void copyWithMark(element, run.fullOut || run.out || '')
  },
})

// As in a terminal, the latest lines are in view: they say whether it went well.
whenRowStands((row) => {
  for (const screen of row.querySelectorAll('.terminal-screen > pre')) screen.scrollTop = screen.scrollHeight
  row.querySelector<HTMLElement>('[data-shell-text]')?.addEventListener('keydown', (event) => {
    // The key that ends a word of Chinese or Japanese sends nothing.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    // Goes through the button, so Enter and a press take the same path.
    row.querySelector<HTMLElement>('[data-shell-answer]')?.click()
  })
})

/** While a command writes, its row stays, and only the text in it grows. */
export function showOutput(message: Message): void {
  const rows = Array.from(document.querySelectorAll<HTMLElement>('#messages [data-msg-id74]'))
  const row = rows.findLast(({ dataset }) => dataset.msgId74 === messageKey(message))
  // The last screen belongs to the last run, as output draws them in order. If the row isn't drawn
  // or there is no run, nothing happens.
  const screen = Array.from(row?.querySelectorAll('.terminal-screen > pre') ?? []).at(-1)
  const run = message.terminal?.at(-1)
  if (!screen || !run) return
  // Measured before the text changes, since new lines alter scrollHeight. With a height of 500 and
  // 200 in view, a scrollTop of 270 is 30 from the end and follows; 250 is 50 away, so a reader
  // who has scrolled up stays there.
  const followsEnd = screen.scrollHeight - screen.scrollTop - screen.clientHeight < 40
  screen.textContent = shownOutput(run, '')
  if (followsEnd) screen.scrollTop = screen.scrollHeight
}
