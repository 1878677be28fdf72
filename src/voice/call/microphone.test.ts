/*
 * Checks the order in which the microphone is loaded, asked for, kept and closed, with stubs for
 * the audio classes and getUserMedia. Each request lands in asked and stays open until the test
 * agrees, so calls can overlap or end in between. The stubbed nodes gather in nodes, through which
 * a test plays sound into the call. The microphone object is shared, so each test ends with
 * closeMicStream43.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { closeMicStream43, microphone, openMicStream43 } from '#voice/call/microphone'

/** Microphones that the user was asked for, until the user has agreed. */
const asked: { isOpen: boolean; agree(): void }[] = []

/** Of what hears. */
let loading = Promise.resolve()
const nodes: { port: { onmessage?(event: { data: Float32Array }): void } }[] = []

vi.stubGlobal(
  'AudioContext',
  class {
    audioWorklet = { addModule: () => loading }
    sampleRate: number
    constructor({ sampleRate = 48_000 } = {}) {
      this.sampleRate = sampleRate
    }
    createMediaStreamSource() {
      return { connect: (node: unknown) => node }
    }
    resume = async () => {}
    close = async () => {}
  },
)
vi.stubGlobal(
  'AudioWorkletNode',
  class {
    port: (typeof nodes)[number]['port'] = {}
    connect = () => {}
    constructor() {
      nodes.push(this)
    }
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
  // The stub pushes into this same array, so it is emptied and not replaced.
  asked.length = 0
})

const isAsked = (times: number) => vi.waitFor(() => expect(asked).toHaveLength(times))

test('a microphone that comes after the end of its call is closed again, and the next call keeps its own', async () => {
  const first = openMicStream43()
  await isAsked(1)
  closeMicStream43()
  const second = openMicStream43()
  await isAsked(2)
  // Both are agreed to only now. The first request still holds the signal that closeMicStream43
  // aborted, so its stream is stopped again, while the second took the new signal and stays open.
  for (const one of asked) one.agree()
  expect(await first).toBeNull()
  expect([await second, asked.map(({ isOpen }) => isOpen)]).toEqual([microphone.stream, [false, true]])
})

test('whoever asks twice has one microphone', async () => {
  // Neither finds a stream yet, so both go on to ask. The one that is answered later sees
  // microphone.stream taken, stops its own and returns the first.
  const both = [openMicStream43(), openMicStream43()]
  await isAsked(2)
  for (const one of asked) one.agree()
  const [one, other] = await Promise.all(both)
  expect([one === other, asked.map(({ isOpen }) => isOpen)]).toEqual([true, [true, false]])
})

test('the microphone is opened once somebody hears it', async () => {
  let isLoaded = () => {}
  loading = new Promise((resolve) => {
    isLoaded = resolve
  })
  const opening = openMicStream43()
  // A timer runs after all promise steps that are ready, so an empty list afterwards shows that
  // the request really waits for the module.
  await new Promise((later) => setTimeout(later))
  expect(asked).toEqual([])
  isLoaded()
  await isAsked(1)
  asked[0]!.agree()
  expect(await opening).toBe(microphone.stream)
})

test('whoever hangs up at once is asked for no microphone', async () => {
  const first = openMicStream43()
  // The signal is aborted while the module still loads, so the opening stops before it gets to
  // getUserMedia.
  closeMicStream43()
  expect([await first, asked]).toEqual([null, []])
})

test('a browser that gives the sound only in its own rate is heard too', async () => {
  // Only the first try, at 16,000 samples a second, throws. The second context is made without a
  // rate, and the stub then takes 48,000.
  const source = vi.spyOn(AudioContext.prototype, 'createMediaStreamSource').mockImplementationOnce(() => {
    throw new DOMException('Other rate', 'NotSupportedError')
  })
  onTestFinished(() => source.mockRestore())
  const heard: number[][] = []
  microphone.hears = (piece) => void heard.push([piece.length, piece[0]!, piece[1599]!])
  const opening = openMicStream43()
  await isAsked(1)
  asked[0]!.agree()
  await opening
  // A tenth of a second at 48,000 is 4800 samples, so each of the 1600 that are heard is the mean
  // of three: the first 800 come from 0.5, the rest from 0.25.
  nodes.at(-1)!.port.onmessage!({ data: Float32Array.from({ length: 4800 }, (_, at) => (at < 2400 ? 0.5 : 0.25)) })
  expect(heard).toEqual([[1600, 0.5, 0.25]])
})
