import { withoutPasted } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { readyToSay } from '#core/says'
import { escapeText, html } from '#kit/markup'
import { holdsOthers } from '#memory/records-for-question'
import { createOptions104, type ReplyOption } from '#render/reply-options'
import { createWidget104 } from '#render/widget-record'
import type { DeliveryFormat } from '#rules/records/life-records'
import { cut } from '#rules/text'
import { postedContains102 } from '#schedule/is-posted'
import { reminderTold } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'

/** What comes into a chat by itself: a reminder, a result, a question about a goal. */
export interface Delivery {
  body: string
  title?: string
  format?: DeliveryFormat
  /** For "options": what a press on each button sends. */
  options?: readonly ReplyOption[]
  /** For "widget": a page to open. */
  link?: string
  /** It may quote what others have written, and then a model may ask for what they want to have. */
  quotes?: true
  /** What the user has said to have it. */
  asked?: string
}

type Says = ReturnType<typeof scheduleSays>
const usualOptions = (says: Says) =>
  [says('usual.done'), says('usual.notYet'), says('usual.drop')].map((text) => ({ label: text, text }))

/**
 * Null when it could not be posted, so that it stays due. What can't have its form comes as plain text. With an id of its
 * own, a message that two devices post into the same chat stands there once.
 */
export async function postDelivery149(chat: Chat | null, delivery: Delivery, id20?: string): Promise<Message | null> {
  if (!chat) return null
  if (delivery.format && delivery.format !== 'text') await readyToSay(chat)
  const { content, fields } = formed(delivery, scheduleSays(chat))
  if (delivery.quotes) chat.othersRead = true
  const about: Partial<Message> = {
    ...fields,
    ...(id20 && { id20 }),
    ...(delivery.quotes && delivery.title && { quotesFor: delivery.title }),
    origin107: 'scheduled',
  }
  // "Remind me of what she wants": a reminder may say it in her words, and a link of hers says where it leads.
  const isOwn = isSaying(id20) && !holdsOthers(content)
  if (!isOwn) Object.assign(about, { tellsKept: true, ...(!delivery.link && { knownLinks: [] }) })
  const post = async () => {
    // An account that a mail has told overnight looks like the one that the user knows.
    const look = () => besideDelivery(chat, delivery)
    const beside = !isOwn && (await guard('Looking at what comes by itself', look, undefined))
    return postAssistant20(chat, content, { ...about, ...beside })
  }
  return guard('Posting into a chat', post, null)
}

async function besideDelivery(chat: Chat, { body, asked = '' }: Delivery): Promise<Partial<Message> | undefined> {
  const pasted = chat.messages.flatMap((message) => message.pasted ?? [])
  return late.besideAnswer?.(chat, body, null, withoutPasted({ content: asked, pasted }))
}

/** What a watched page says is never the user's. */
const isSaying = (id20?: string): boolean => ['reminder', 'commitment'].includes(reminderTold(id20)?.kind ?? '')

/** Whether it stands in the chat, in whichever form. */
export function postedDelivery149(chat: Chat | null, body: string): boolean {
  if (postedContains102(chat, body)) return true
  const last = chat?.messages.at(-1)
  if (last?.role !== 'assistant') return false
  return last.letter104?.body === body || Boolean(last.widget104?.html?.includes(escapeText(body)))
}

function formed(delivery: Delivery, says: Says): { content: string; fields?: Partial<Message> } {
  const { body, format } = delivery
  const title = delivery.title || cut(body, 80)
  if (format === 'letter') return { content: title, fields: { letter104: { title, body, signoff: '' } } }
  if (format === 'options') {
    const { options = [] } = delivery
    const { options104 } = createOptions104(options.length >= 2 ? options : usualOptions(says))
    return { content: body, fields: { ...(options104 && { options104 }) } }
  }
  if (format === 'widget') {
    const { widget } = createWidget104({
      kind: 'html',
      title,
      fallback: title,
      html: card(body, delivery.link ? '' : says('done')),
    })
    // A widget opens nothing outside of itself, so the page stands above it.
    const { link } = delivery
    if (widget)
      return { content: link ? `${title}\n\n[${says('openPage')}](<${link}>)` : title, fields: { widget104: widget } }
  }
  return { content: body }
}

/** What leads to a page is no task to be ticked off. */
function card(body: string, done: string): string {
  const words = html`<p style="white-space: pre-line">${body}</p>`
  return done ? `${words}${html`<button type="button">${done}</button>`}${tick}` : String(words)
}

/** The message keeps what was pressed, and tells the widget when it's shown again. */
const tick = `<script>
  var button = document.querySelector('button')
  window.__onWidgetState104 = function (state) {
    if (state.done && !button.disabled) button.textContent += ' ✓'
    button.disabled = Boolean(state.done)
  }
  button.onclick = function () {
    ovrinWidget.setState({ done: true })
    __onWidgetState104({ done: true })
  }
</script>`
