import { afterEach, expect, test, vi } from 'vitest'
import { closeMicStream43, microphone, openMicStream43 } from '#voice/call/microphone'

/** Microphones that the user was asked for, until the user has agreed. */
const asked: { isOpen: boolean; agree(): void }[] = []

vi.stubGlobal(
  'AudioContext',
  class {
    audioWorklet = { addModule: async () => {} }
    createMediaStreamSource = () => ({ connect: (node: unknown) => node })
    resume = async () => {}
    close = async () => {}
  },
)
vi.stubGlobal(
  'AudioWorkletNode',
  class {
    port = {}
    connect = () => {}
  },
)
Object.defineProperty(navigator, 'mediaDevices', {
  value: {
    getUserMedia: () =>
      new Promise((resolve) => {
        const one = {
          isOpen: false,
          agree() {
            one.isOpen = true
            const stop = () => {
              one.isOpen = false
            }
            resolve({ getTracks: () => [{ stop, addEventListener() {} }] })
          },
        }
        asked.push(one)
      }),
  },
})

afterEach(() => {
  closeMicStream43()
  asked.length = 0
})

test('a microphone that comes after the end of its call is closed again, and the next call keeps its own', async () => {
  const first = openMicStream43()
  closeMicStream43()
  const second = openMicStream43()
  for (const one of asked) one.agree()
  expect(await first).toBeNull()
  expect([await second, asked.map(({ isOpen }) => isOpen)]).toEqual([microphone.stream, [false, true]])
})

test('whoever asks twice has one microphone', async () => {
  const both = [openMicStream43(), openMicStream43()]
  for (const one of asked) one.agree()
  const [one, other] = await Promise.all(both)
  expect([one === other, asked.map(({ isOpen }) => isOpen)]).toEqual([true, [true, false]])
})
