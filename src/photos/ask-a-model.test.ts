/*
 * Runs questions about pictures through the whole chain of services with a stubbed fetch, which
 * notes each request and lets a test choose the reply by route, text or number of pictures. The
 * tests follow the order of asking, the second pass, the page-by-page attempt and the model on the
 * device, and check what is remembered in localStorage about who can see.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { answerWithVision, isBudgetShaped65, reasonOf, visionRoutes61 } from '#photos/ask-a-model'
import { isReadyHere, visionOnDevice } from '#photos/on-device/answer'
import { deadline } from '#relay/deadline'
import { setNodeOverride129 } from '#relay/nodes'
import { recordVisionCap, visionCap } from '#rules/media/model-sees'
import { freshState } from '../../tests/support/fresh-state'

// Not ready unless a test says so, so that a failed question ends with the services.
vi.mock('#photos/on-device/answer', () => ({ isReadyHere: vi.fn(() => false), visionOnDevice: vi.fn() }))

interface Sent {
  route: string
  pictures: number
  text: string
}
type Reply = string | number | { status: number; code: string }

let sent: Sent[] = []

/** Services that answer with a text, or refuse with a status. The chat's own model sees nothing. */
function services(reply: (sent: Sent) => Reply): void {
  sent = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    if (address.includes('/sight')) return Response.json({ ok: true, model: 'blind', sees: false })
    const { messages, model } = JSON.parse(String(body))
    const [{ text }, ...pictures] = messages[0].content
    // The word before the first of these path parts names the service:
    // "/gemini/v1beta/openai/chat/completions" gives "gemini".
    const route = `${/(\w+)\/(?:openai|v1beta|chat)/.exec(address)?.[1]} ${model}`
    const one = { route, pictures: pictures.length, text }
    sent.push(one)
    const said = reply(one)
    if (typeof said === 'string') return Response.json({ choices: [{ message: { content: said } }] })
    // A bare status sends no code, as JSON drops undefined, so the reason has to come from the
    // status.
    const { status, code } = typeof said === 'number' ? { status: said, code: undefined } : said
    return Response.json({ code }, { status })
  })
}

const photo = [{ url: 'data:image/png;base64,aGk=' }]
const capOf = (model: string) => visionCap(localStorage, model, Date.now())

beforeEach(() => {
  freshState()
  setNodeOverride129('worker')
  // The clock also moves on by itself, so the pause of 1500 ms between two passes ends without
  // help from the test.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 })
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

test('the services are asked one after another until one has looked', async () => {
  expect(visionRoutes61().map(([name, , model]) => `${name} ${model.split('/').at(-1)}`)).toEqual([
    'pollinations openai',
    'gemini gemini-2.5-flash',
    'workersai llama-3.2-11b-vision-instruct',
    'openrouter nemotron-3.5-super-vl:free',
    'openrouter gemma-4-26b-a4b-it:free',
  ])
  services(({ route }) => (route.startsWith('gemini') ? 'A cat.' : 503))
  expect(await answerWithVision(photo, 'What is it?')).toEqual({ ok: true, via: 'gemini', text: 'A cat.' })
  expect(sent).toMatchObject([{ pictures: 1, text: 'What is it?' }, { route: 'gemini gemini-2.5-flash' }])
  // A 503 tells nothing about eyesight, so nothing is noted for the first service.
  expect([capOf('gemini-2.5-flash'), capOf('openai')]).toEqual(['yes', null])
})

test('a model without eyes is passed over for a day, but a picture that everybody refuses tells of none', async () => {
  services(({ route }) => (route.startsWith('pollinations') ? 404 : 'A cat.'))
  await answerWithVision(photo, '')
  expect(capOf('openai')).toBe('no')
  // Without this the first service would still be passed over, and only four would be asked.
  localStorage.clear()
  services(() => 400)
  expect(await answerWithVision(photo, '')).toMatchObject({ ok: false, visionUnsupported: false })
  // A refusal bars a route from the second pass, so five routes make five requests. As all of them
  // said 400, the picture is blamed and no model is marked.
  expect([sent.length, capOf('openai')]).toEqual([5, null])
})

test('who is out of budget is asked once, and each has one reason', async () => {
  services(({ route }) => (/gemma|openai/.test(route) ? 503 : { status: 403, code: 'BUDGET_EXCEEDED' }))
  expect(await answerWithVision(photo, '')).toMatchObject({
    budgetDead: false,
    failed52: [
      { route: 'pollinations', why: 'is down just now' },
      { route: 'gemini', why: 'is out of budget' },
      { route: 'workersai', why: 'is out of budget' },
      { route: 'openrouter', why: 'is down just now' },
    ],
  })
  // The first five requests are the first pass. The second one asks only the two that gave 503.
  expect(sent.map(({ route }) => route.split(' ')[0]).slice(5)).toEqual(['pollinations', 'openrouter'])
})

test('pages that are too much together are looked at one by one', async () => {
  const pages = [1, 2, 3].map((page) => ({ ...photo[0]!, label: `Page ${page} of 3` }))
  // A 413 is neither a refusal nor a matter of budget, so every route stays open for the single
  // pages. The number comes from the question made for each page, and the last character is the
  // "?" of the user.
  services(({ pictures, text }) => (pictures > 1 || text.includes('page 2') ? 413 : `Read: ${text.slice(-1)}`))
  expect(await answerWithVision(pages, '?')).toEqual({
    ok: true,
    via: 'per-page',
    text: '[Page 1]\nRead: ?\n\n[Page 2]\n(could not be read)\n\n[Page 3]\nRead: ?',
  })
})

test('with nobody who sees, nobody is asked, and what looks on this device takes its own time', async () => {
  // With every route marked as blind there is no way left to ask.
  for (const [name, , model] of visionRoutes61()) {
    recordVisionCap(localStorage, name === 'pollinations' ? 'openai' : model, false, Date.now())
  }
  services(() => 'A cat.')
  expect(await answerWithVision(photo, '')).toMatchObject({ ok: false, visionUnsupported: true, failed52: [] })
  vi.mocked(isReadyHere).mockReturnValueOnce(true)
  vi.mocked(visionOnDevice).mockImplementationOnce(async (_pictures, _question, signal) => {
    // Twice the time limit set below. Had whenAsked not ended that limit before the device began,
    // the signal would be aborted here and the answer lost.
    await vi.advanceTimersByTimeAsync(60_000)
    return signal?.aborted ? { ok: false } : { ok: true, via: 'device', text: 'A dog.' }
  })
  const { signal, met: whenAsked } = deadline(30_000)
  expect(await answerWithVision(photo, '', { signal, whenAsked })).toMatchObject({ via: 'device', text: 'A dog.' })
  expect(sent).toEqual([])
})

// A code outweighs the status: 403 alone would mean budget, but not with MODEL_RETIRED. "download"
// must not pass for the word "down".
test.each([
  [{ message: 'http 402' }, 'is out of budget'],
  [{ message: 'http 403', code72: 'MODEL_RETIRED' }, 'returned an error'],
  [{ message: 'http 429' }, 'is rate-limited just now'],
  [{ message: 'timeout' }, 'timed out'],
  [{ message: 'x', code72: 'PROVIDER_DOWN' }, 'is down just now'],
  [{ message: 'download failed' }, 'returned an error'],
])('%o means that it %s', (failure, why) => {
  expect(reasonOf(failure)).toBe(why)
  expect(isBudgetShaped65(failure)).toBe(why === 'is out of budget')
})
