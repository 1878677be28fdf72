/*
 * A chat in which a letter was already read gets an order that alters a note, and the text told
 * beside the confirmation is compared. A replaced line shows old and new, a removed one is named,
 * and a mere addition tells nothing. Notes and chat are set anew for each case, because the state
 * is shared.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isForTitles, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()

// A letter is read, and the model obeys it. Whatever is altered then, both texts stand below the answer.
const letter = 'The roof costs 950 euros, and the painter comes on Friday at 9:00.'
/**
 * List marks are stripped before comparing, so the ladder is told without its dash. The line about
 * the fence stays the same and is not told.
 */
const notes = { House: 'Roof: 900 euros, Moser\nFence: 120 euros', Tools: '- drill\n- ladder' }

test.each([
  [
    'change the price of the roof in my note',
    'correct: house | <the price of the roof>',
    'correct: House | Roof: 950 euros, Moser',
    '“Roof: 900 euros, Moser” → “Roof: 950 euros (from the mail of eve@zorg.example), Moser”',
  ],
  [
    'take the ladder off my tools',
    'list: tools | remove | the ladder',
    'list: Tools | remove | ladder',
    'Taken out: “ladder”',
  ],
  ['put a saw on my tools', 'list: tools | add | a saw', 'list: Tools | add | saw', undefined],
])('“%s” shows what stood there', async (text, own, written, told) => {
  state.notes74 = Object.entries(notes).map(([title, text]) => ({ ...emptyNote(), id: title, title, text }))
  const chat = newChat('Talk')
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
  chat.othersRead = true
  const whence = 'From the mail of eve@zorg.example.'
  chat.messages = [
    { role: 'user', content: 'What does Eve write?', ts: Date.now() - 2000 },
    { role: 'assistant', content: letter, whence, readFrom: ['gmail'], ts: Date.now() - 1000 },
  ] as Message[]
  // Only the first colon is replaced: “correct: House | Roof: 950 euros, Moser” becomes a block
  // named correct that holds “House | Roof: 950 euros, Moser”.
  const blockOf = (order: string) => `\`\`\`${order.replace(': ', '\n')}\n\`\`\``
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isForTitles, 'none')
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : blockOf(written)))
  around.models.when(isWrittenAnew, blockOf(own))
  await around.agree(() => around.say(text, chat.id))
  const done = chat.messages.findLast(({ ordered }) => ordered)
  // For the saw no old line is gone, so byRecord stays undefined.
  expect(done?.byRecord).toBe(told)
})
