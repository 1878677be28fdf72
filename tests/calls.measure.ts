/*
 * Measures how long the app itself takes in a voice call, from the last loud sound of the speaker
 * to the start of the answer's playback, with the time of its requests taken off. An init script
 * wraps three browser interfaces, which work together through `heardAt`, `asked` and `waits` on
 * the window. Several questions are spoken one after the other in the same call, and the median
 * goes into the task's metadata with its limit.
 */
import { test } from './support/app'
import { speaker, speech } from './support/speech'

declare global {
  interface Window {
    /** When somebody was last heard. */
    heardAt: number
    /** For how long others were asked since. */
    asked: number
    /** How long it took to each answer beside that. */
    waits: number[]
  }
}

test.override({
  settings: async ({ models }, use) =>
    use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url, SPEECH_URL: models.url }),
})

test('A call, from the question to the first sound', async ({ page, models, task }) => {
  const times = 5
  const question = await speech(['How long does it take?'])
  models.hears = () => 'How long does it take?'
  // Each time something else, or its sound would be there already.
  models.when(
    ({ question }) => question.endsWith('take?'),
    () => `It takes ${models.asked.length} minutes.`,
  )
  // The wrappers have to be in place before the app's own scripts run, so this comes before
  // `goto`.
  await page.addInitScript(() => {
    window.waits = []
    const Worklet = window.AudioWorkletNode
    window.AudioWorkletNode = class extends Worklet {
      constructor(...given: ConstructorParameters<typeof Worklet>) {
        super(...given)
        this.port.addEventListener('message', ({ data }: MessageEvent<Float32Array>) => {
          // Blocks that stay below 0.05 count as silence. Each louder one moves `heardAt` on and
          // sets `asked` back to 0, so in the end both count from the last loud block.
          if (data.every((sample) => Math.abs(sample) < 0.05)) return
          window.heardAt = performance.now()
          window.asked = 0
        })
      }
    }
    const ask = window.fetch
    window.fetch = async (...request) => {
      const start = performance.now()
      // `fetch` resolves once the headers are there, so time spent reading a streamed body stays
      // in the measured wait.
      const response = await ask(...request)
      if (/(?:transcribe|route|chat|tts)$/.test(response.url)) window.asked += performance.now() - start
      return response
    }
    const create = AudioContext.prototype.createMediaElementSource
    AudioContext.prototype.createMediaElementSource = function (player) {
      player.addEventListener('playing', () => {
        // Sound that plays before anybody was heard is left out. Heard at 1000, asked for 400 and
        // playing at 1550 gives a wait of 150.
        if (window.heardAt) window.waits.push(performance.now() - window.heardAt - window.asked)
      })
      return create.call(this, player)
    }
  })
  await page.goto('/')
  const say = await speaker(page)
  await page.getByRole('button', { name: 'Call' }).click()
  for (let time = 1; time <= times; time += 1) {
    await page.getByText('Listening…').waitFor()
    await say(question)
    // The next question waits until this one's playback has been measured, so the rounds don't
    // mix.
    await page.waitForFunction((all) => window.waits.length >= all, time)
  }
  const waits = await page.evaluate(() => window.waits)
  // Without the comparison numbers would be sorted as text. Of five waits the one at index 2 is
  // taken, so a single slow round doesn't decide the result.
  task.meta.measure = { value: waits.sort((one, other) => one - other)[Math.floor(times / 2)]!, limit: 300, unit: 'ms' }
})
