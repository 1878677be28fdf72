/*
 * Checks which file names are reported to the server as deleted, by reading the requests that
 * reach a replaced `fetch`. `openTab` loads the modules anew each time, so two tabs of one test
 * have only the storage in common.
 */
import { expect, test, vi } from 'vitest'
import { savedChat } from '../../tests/support/saved-state'

/** Of so many chats, a page reads at its start nothing that was said. */
const many = 51

/** Each is a page of its own. */
async function openTab() {
  // Without this the second import would return the same modules, with the chats still in memory.
  vi.resetModules()
  const { state } = await import('#core/state')
  const { load, openState, stored } = await import('#core/storage')
  const { dropAllFiles, dropFilesOf } = await import('#studio/made-files')
  await openState()
  load()
  return { state, stored, dropAllFiles, dropFilesOf }
}

test('everything that was made goes, also what only a chat shows that has not been opened', async () => {
  const before = await openTab()
  const chats = Array.from({ length: many }, (_, place) => savedChat(`c${place}`, ['Draw a kite', 'Here it is']))
  chats[0]!.messages[1]!.imageUrl = 'https://here.example/gen-media/a1.png'
  before.state.chats = Object.fromEntries(chats.map((chat) => [chat.id, chat]))
  // The second tab reads what is stored, so writing has to be finished first.
  await before.stored()

  const { state, dropAllFiles } = await openTab()
  // Makes sure of the premise: the picture isn't in memory, so `dropAllFiles` must read the chat
  // from storage to find it.
  expect(JSON.stringify(state.chats.c0)).not.toContain('a1.png')
  const sent = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('{}'))
  await dropAllFiles()
  expect(sent.mock.calls.map(([, request]) => JSON.parse(String(request?.body)))).toEqual([{ names: ['a1.png'] }])
})

test('a chat out of a file takes no picture with it that another one shows', async () => {
  const { state, dropFilesOf } = await openTab()
  const [own, brought] = [savedChat('own', ['Draw a kite', 'Here']), savedChat('brought', ['Look', 'A kite'])] as const
  for (const chat of [own, brought]) chat.messages[1]!.imageUrl = 'https://here.example/gen-media/a1.png'
  // This mark makes `dropFilesOf` search the other chats. Without it only the log would be asked,
  // which doesn't name the picture.
  brought.messages[1]!.brought = true
  state.chats = { own, brought }
  const sent = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('{}'))
  await dropFilesOf(brought)
  // `own` still shows a1.png, so no name is left and no request goes out. Once `own` is gone, the
  // same call sends one.
  expect(sent).not.toHaveBeenCalled()
  delete state.chats.own
  await dropFilesOf(brought)
  expect(sent).toHaveBeenCalledOnce()
})
