/*
 * Holds the same long conversation twice, once in a temporary chat and once in a normal one, and
 * searches browser storage and the data folder of the server for one rare word. The offers modules
 * are imported for their side effects alone.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import '#agents/offers'
import '#browser/offers'
import '#builder/offers'
import '#connectors/offers'
import '#documents/offers'
import '#photos/offers'
import '#schedule/offers'
import '#settings/offers'
import '#studio/offers'
import { createChat, switchChat } from '#chats/chat'
import { quietWork } from '#core/in-quiet'
import { openChat, session } from '#core/state'
import { save, stored } from '#core/storage'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { filesWith, keptHere } from '../../tests/support/kept'

const around = wholeTurns()

/**
 * Each message contains the rare word and aims at a different feature, such as memory, reminders,
 * lists, documents, commands or builds, so that a trace left by one of them can be found.
 */
const messages = [
  'My name is Quokka and I love chess',
  'Remember that I live in Quokkaville',
  'Remind me at six to call Mrs Quokka',
  'My locker code is quokka4471',
  'Add quokka food to my shopping list',
  'I want to see a quokka this year',
  'What is the weather in Quokkaville?',
  'What does https://quokka.example/news say?',
  'Write a letter to Mr Quokka as a PDF',
  'Run `echo quokka`',
  'Build me an app that counts quokkas',
]

/** Says all of it, with a file, and gives every place in which a word of it stands when the page is closed. */
async function placesAfter(isTemporary: boolean): Promise<string[]> {
  const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
  await around.connect({ DATA_DIR: dataDir })
  // The reply holds the word too, so a stored answer would show up as well as a stored question.
  around.models.when(() => true, 'The quokka lives on an island, eats leaves and is about as large as a cat.')
  around.world.page('https://quokka.example/news', '<article><h1>Quokka</h1><p>All quokkas are well.</p></article>')
  session.isTemporary = isTemporary
  const file = new File(['The quokka is a small wallaby. '.repeat(30)], 'quokka.txt', { type: 'text/plain' })
  await around.say('What does it say of quokkas?', undefined, [file])
  const { id } = openChat()!
  for (const text of messages) await around.say(text, id)
  // The last answer comes while the user is elsewhere.
  const last = around.say('And what does the quokka eat?', id)
  // Leaves the chat while its answer is still pending, which covers the path of a reply that
  // arrives in the background.
  switchChat(createChat())
  await last
  // Background work has to end before the save, and the save before the search, or a late write
  // would be missed.
  await vi.waitUntil(() => !quietWork())
  save()
  await stored()
  const kept = Array.from((await keptHere()).matchAll(/.{0,60}quokka.{0,20}/gi), ([place]) => place)
  // Its browser knows where it has been, whoever has sent it there.
  const isOfServer = (path: string) => path !== '' && !path.startsWith(join(dataDir, 'browser'))
  return [...kept, ...filesWith('quokka', { dataDir }).split('\n').filter(isOfServer)]
}

test('a temporary chat leaves nothing on the device or on the server', async () => {
  expect(await placesAfter(true)).toEqual([])
  // The normal chat is the counter-check: without its more than ten hits, the empty list above
  // could merely mean that the search finds nothing.
  expect((await placesAfter(false)).length).toBeGreaterThan(10)
})
