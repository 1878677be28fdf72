/*
 * Opens a sheet where a question about a chat is answered by `runSubChat20`, so that neither
 * question nor answer joins the chat's messages. Pieces are painted as they arrive; then the
 * finished answer is painted once more, with a record card and a source line where there are any.
 * `answer` holds what Copy hands on, and `asking` the controller that closing the sheet aborts.
 */
import { cardBeside, lineOfSource } from '#chats/card-beside'
import { toHandOn } from '#chats/messages/answer-text'
import { lastSaid } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import './side-question.late.css'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { copyText } from '#kit/clipboard'
import { openSheet132 } from '#kit/dialogs'
import { html, paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { isComposing } from '#kit/page'
import { fmt, forOthers } from '#render/markdown'
import { begunLarge, cut } from '#rules/text'
import { runSubChat20 } from '#tools/side-chats'

/** A question about the chat whose answer is shown here alone. Leaving the sheet ends it. */
export function askAside(chat: Chat, about: Message): void {
  // Replaced with each question. The closing callback reads the variable when it runs, so it
  // aborts the latest one.
  let asking = new AbortController()
  const body = openSheet132(
    'Ask on the side',
    html`<form class="side-question">
      <p class="setting-note">Vexora answers from this chat, and the chat stays as it is.</p>
      <textarea class="input" rows="2" maxlength="2000" aria-label="Your question" placeholder="What does this mean?" dir="auto"></textarea>
      <div class="side-answer reading" aria-live="polite" dir="auto"></div>
      <div class="dialog-buttons">
        <button type="button" class="button" data-copy hidden>Copy</button>
        <button class="button primary">Ask</button>
      </div>
    </form>`,
    false,
    () => asking.abort(),
  )
  const form = body?.querySelector('form')
  if (!form) return
  const field = form.querySelector('textarea')!
  const shown = form.querySelector<HTMLElement>('.side-answer')!
  const copy = form.querySelector<HTMLElement>('[data-copy]')!
  const button = form.querySelector<HTMLButtonElement>('.primary')!
  let answer = ''
  const isShared = holdsOthersWords(chat)
  /** Where others have had their say, a link says where it leads. */
  const shownAs = (text: string) => fmt(text, isShared ? { knownLinks: [] } : {})

  form.onsubmit = async (event) => {
    event.preventDefault()
    const question = field.value.trim()
    if (!question) return field.focus()
    // Enter submits through the form and gets past a disabled button, so a second question is
    // stopped here while the first is running.
    if (button.disabled) return
    asking = new AbortController()
    // Held apart from `asking`, so this run goes on looking at its own signal.
    const { signal } = asking
    button.disabled = true
    copy.hidden = true
    shown.textContent = 'Thinking…'
    const onText = (text: string) => {
      if (!signal.aborted) paint(shown, shownAs(text))
    }
    const reply = await runSubChat20(chat, taskOf(question, chat, about), { onText, stop: signal })
    answer = reply.ok ? reply.output : ''
    // Made for `besideAnswer` alone and not added to the chat.
    const asked: Message = { role: 'user', content: question, ts: Date.now() }
    const look = async () => (isShared && answer ? late.besideAnswer?.(chat, answer, asked) : undefined)
    const { byRecord, ...more } = (await guard('Looking at an answer', look, undefined)) ?? {}
    // From here on `answer` is the text for the clipboard. What is shown is built from
    // `reply.output`, so the two may differ.
    answer = toHandOn(more, forOthers(answer))
    // The sheet has been left, so nothing more is painted.
    if (signal.aborted) return
    button.disabled = false
    copy.hidden = !reply.ok
    const text = shownAs(reply.ok ? reply.output : sentence(reply.reason))
    const beside = [byRecord && cardBeside(byRecord, { knownLinks: [] }), lineOfSource(more)]
    paint(shown, html`${text}${beside}`)
  }
  field.onkeydown = (event) => {
    // Shift and Enter make a new line, and an Enter that confirms composed characters does not
    // send.
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return
    event.preventDefault()
    // Unlike `submit()`, this fires the submit event, on which the handler above depends.
    form.requestSubmit()
  }
  copy.onclick = async () => {
    if (await copyText(answer)) notify20('Copied.')
    else notify20('fail', 'Could not copy the answer.')
  }
  field.focus()
}

/** Which answer is meant goes without saying only with the latest one. */
function taskOf(question: string, chat: Chat, about: Message): string {
  // Compared by identity, so `about` has to be the very message object from the chat.
  const isLatest = lastSaid(chat) === about
  return isLatest
    ? question
    : `${question}\n\nThis is about what you said earlier:\n${cut(about.content, longestMessage)}`
}

const longestMessage = 2000

/**
 * A reason that ends in punctuation gets no full stop. This goes for a closing bracket too, as in
 * 'too many side conversations at once (8)'.
 */
const sentence = (reason: string) => `${begunLarge(reason)}${/\p{P}$/u.test(reason) ? '' : '.'}`
