import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { transcribeRecording } from '#files/transcripts'
import { takeOver } from '#voice/dictation/dictate'
import { dictation } from '#voice/dictation/now'
import { placeWords } from '#voice/dictation/placing'

vi.mock('#files/transcripts')
vi.mock('#voice/dictation/placing')

test('what was said in a temporary chat goes with it, and comes into no other one', async () => {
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
  delete state.chats.temp
  takeOver(new Blob(['three']), 'trip')
  await vi.waitFor(() => expect(transcribeRecording).toHaveBeenCalledTimes(1))
  write()
  await vi.waitFor(() => expect(transcribeRecording).toHaveBeenCalledTimes(2))
  write()
  await vi.waitFor(() => expect(dictation.waiting).toEqual([]))
  expect(vi.mocked(placeWords).mock.calls.map(([, { chatId }]) => chatId)).toEqual(['trip'])
})
