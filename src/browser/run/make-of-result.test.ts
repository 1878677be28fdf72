/*
 * Checks what is made of a browser task's result: a drafted build in the chat, or a Markdown
 * document posted as a new message. Each test puts a finished task into a fresh chat, calls one of
 * the seeding functions, and then reads the outcome from the chat's state, its last message or the
 * stored blob.
 */
import { beforeEach, expect, test } from 'vitest'
import { lvSeedBuild77, lvSeedDoc77 } from '#browser/run/make-of-result'
import { taskLine } from '#browser/task/line-words'
import type { TaskResult } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { blobRegistry } from '#files/blobs'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let chat: Chat

// The state is reset before the chat is created, since the chat is looked up in that state. Every
// blob gets the same address here, which is enough because no test makes more than one document.
beforeEach(() => {
  freshState()
  openPage()
  URL.createObjectURL = () => 'blob:findings'
  chat = state.chats[createChat()]!
})

const task = (result20: TaskResult, host = 'shop.example'): Message =>
  appendChatMessage20(chat, {
    role: 'assistant',
    content: '',
    ts: 1,
    lvTask: { status: 'completed', host, url: 'https://shop.example/', result20 },
  })

test('a build begins with what was found, and waits for the user', () => {
  // Twenty lines are more than become requirements: the first 12 do, while the text of the spec
  // keeps them all up to Lamp 19.
  const lines = Array.from({ length: 20 }, (_, place) => `Lamp ${place}: 39 euros`)
  const message = task({ url: 'https://shop.example/lamps', content: lines.join('\n'), verified: true })
  lvSeedBuild77(message)
  const { stagedSpec20, stage, specConfirmed20 } = chat.conv20!
  expect([stage, specConfirmed20, stagedSpec20!.requirements.length]).toEqual(['AWAITING_DESCRIPTION', false, 12])
  expect(stagedSpec20!.specText).toMatch(
    /from https:\/\/shop.example\/lamps \(verified on the page\):\nLamp 0.*Lamp 19/s,
  )
  expect(message.lvTask!.seeded77).toBe('build')
  // Neither content, reason nor address is given, so the fallbacks show: a stock doubt, the task's
  // own address and no requirements. The second draft replaces the first in the same chat.
  lvSeedBuild77(task({ verified: false }))
  expect(chat.conv20!.stagedSpec20).toMatchObject({
    specText: expect.stringMatching(/not verified — the result could not be confirmed\):\nNo findings recorded\.$/),
    requirements: [],
  })
})

test('a document says where its findings come from, and whether they hold', async () => {
  await lvSeedDoc77(
    task(
      { content: 'A lamp ![](//evil.example)', summary: 'A lamp', verified: false, verification: 'the page closed' },
      'a b',
    ),
  )
  // The space in the host becomes a hyphen in the file name but stays in the title. The image in
  // the findings loses its exclamation mark, so it arrives as a link and loads nothing.
  const { fileName, fileBlobUrl } = chat.messages.at(-1)!
  expect(fileName).toBe('findings-a-b.md')
  expect(await blobRegistry.get(fileBlobUrl!)!.text()).toBe(
    '# Browser findings — a b\n\nSource: https://shop.example/\nVerified: no — the page closed\n\n## Summary\n\nA lamp\n\n## Findings\n\nA lamp [](//evil.example)',
  )
})

test('whoever has ordered it in Spanish reads all of it in Spanish', async () => {
  appendChatMessage20(chat, { role: 'user', content: 'Busca lámparas baratas para mi casa', ts: 1 }, 'typed')
  const message = task({ content: 'Una lámpara', summary: 'Una lámpara', verified: true })
  await lvSeedDoc77(message)
  const { content, fileBlobUrl } = chat.messages.at(-1)!
  expect(content).toBe('Aquí está el documento con lo que he encontrado en el navegador.')
  expect(await blobRegistry.get(fileBlobUrl!)!.text()).not.toMatch(/Browser|Source|Verified|Summary|Findings/)
  // The line is handed over in English by the code; with a Spanish instruction on the task it must
  // read as Spanish.
  message.lvTask!.instruction = 'Busca lámparas baratas para mi casa'
  lvSeedBuild77(message)
  expect(taskLine(message.lvTask!, message.lvTask!.lines!.at(-1)!)).toMatch(/^El borrador está listo/)
})
