/*
 * Follows pieces from handing over to placing, with the transcription and the composer mocked. The
 * queue is shared by the whole module, so each test waits until it is empty. What reached
 * placeWords, and in which order, is the result.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { transcribeRecording } from '#files/transcripts'
import { takeOver } from '#voice/dictation/dictate'
import { dictation } from '#voice/dictation/now'
import { placeWords } from '#voice/dictation/placing'
import { handOver } from '#voice/dictation/write-down'

vi.mock('#files/transcripts')
vi.mock('#voice/dictation/placing')

test('what was said in a temporary chat goes with it, and comes into no other one', async () => {
  // Holds the answer to the latest request back until the test calls it.
  let write = () => {}
  vi.mocked(transcribeRecording).mockImplementation(
    () => new Promise((settle) => (write = () => settle({ text: 'Nobody is to know.' } as never))),
  )
  state.chats = {
    temp: newChat('Temporary chat', { id: 'temp', ephemeral: true }),
    trip: newChat('Trip', { id: 'trip' }),
  }
  takeOver(new Blob(['one']), 'temp')
  takeOver(new Blob(['two']), 'temp')
  // The first piece is being read at this moment. Its answer is dropped when it comes, and the
  // second piece is never sent, so the second request is for the trip.
  delete state.chats.temp
  takeOver(new Blob(['three']), 'trip')
  await vi.waitFor(() => expect(transcribeRecording).toHaveBeenCalledTimes(1))
  write()
  await vi.waitFor(() => expect(transcribeRecording).toHaveBeenCalledTimes(2))
  write()
  await vi.waitFor(() => expect(dictation.waiting).toEqual([]))
  expect(vi.mocked(placeWords).mock.calls.map(([, { chatId }]) => chatId)).toEqual(['trip'])
})

test('where a part of it can never be read, the text says so, and how long that was', async () => {
  // A failed piece is tried again after 5, 15 and 60 seconds before its time counts as unread.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.mocked(placeWords).mockClear()
  vi.mocked(transcribeRecording).mockImplementation(async (sound) => {
    const text = await (sound as Blob).text()
    return { text: text === 'broken' ? '' : text, failed: text === 'broken', via: 'remote' }
  })
  state.chats = { trip: newChat('Trip', { id: 'trip' }) }
  const spoken = { of: 'one', chatId: 'trip', overlaps: false }
  // All three belong to one dictation and last 42 seconds each, which is the 0:42 in the gap.
  for (const [at, words] of ['broken', 'We take the boat.', 'broken'].entries()) {
    handOver({ ...spoken, id: `${at}`, at: at * 42_000, until: (at + 1) * 42_000, sound: new Blob([words]) })
  }
  while (dictation.waiting.length > 0) await vi.advanceTimersByTimeAsync(10_000)
  const gap = '[part of the recording (0:42) has no transcript]'
  // The first gap waits until there are words, and is placed just before them. The last follows at
  // once, because words of its dictation were already heard. Each stands for 42 seconds, as the
  // count is cleared once it is placed.
  expect(vi.mocked(placeWords).mock.calls.map(([text]) => text)).toEqual([gap, 'We take the boat.', gap])
  vi.useRealTimers()
})
