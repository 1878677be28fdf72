import { shortName, wantedModel } from '#assistant/chat-model'
import { addPieces } from '#chats/messages/row-parts'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import { html } from '#kit/markup'
import { legOfModel, nameAtOwnServer } from '#rules/wire/models-by-service'

declare module '#core/records' {
  interface Message {
    /** Another model has answered than the one that was chosen. */
    stoodIn?: { for: string; by: string }
  }
}

/** Call it before the question is asked: the answer may bring the chat another model. */
export function watchForStandIn(chat: Chat): (answer: Message, generation: Generation) => void {
  const wanted = wantedModel(chat)
  return (answer, { answeredBy }) => {
    if (!wanted || !answeredBy?.leg || !answeredBy.model) return
    const own = nameAtOwnServer(wanted)
    const isOther = own ? answeredBy.model !== own : legOfModel(wanted) !== answeredBy.leg
    // A vaulted model is asked by its own name alone.
    if (isOther && !wanted.startsWith('vault87:')) answer.stoodIn = { for: wanted, by: answeredBy.model }
  }
}

addPieces({
  'stood-in': ({ stoodIn }) =>
    stoodIn &&
    html`<span class="badge warning">${shortName(stoodIn.for)} gave no answer. This is from ${shortName(stoodIn.by)}.</span>`,
})
