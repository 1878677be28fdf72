import { expect } from 'vitest'
import { test } from './support/app'

test.override({ keepsCopy: true })

test('the page opens and finds its way to the relay, and leaves microphones and cameras alone', async ({ page }) => {
  const listed: string[] = []
  await page.exposeFunction('noteList', () => void listed.push('devices'))
  // For that a browser starts the service of its cameras, which takes a tenth of what opening the page does.
  await page.addInitScript(`MediaDevices.prototype.enumerateDevices = async () => (noteList(), [])`)
  const response = await page.goto('/')
  expect(response?.status()).toBe(200)
  expect(await page.title()).toBe('Vexora')

  const health = await page.evaluate(async () => {
    const settings = await (await fetch('/vexora-settings.json')).json()
    const answer = await fetch(`${settings.relay}/health`, { headers: { 'X-Vexora-Client': settings.token } })
    return answer.json()
  })
  expect(health).toMatchObject({ ok: true, providers: { groq: false } })
  expect(listed).toEqual([])
})

// One import too many brings along all that hangs on it, and nobody sees it on a quick line.
test('the first visit loads no more than it needs', async ({ page }) => {
  const loaded: Promise<[url: string, size: number]>[] = []
  page.on('requestfinished', (request) => {
    const sizeOf = async () => (await request.sizes()).responseBodySize
    loaded.push(sizeOf().then((size) => [request.url(), size]))
  })
  await page.goto('/', { waitUntil: 'networkidle' })
  const sizes = await Promise.all(loaded)
  const largest = sizes.sort(([, one], [, other]) => other - one).slice(0, 5)
  // Compressed in haste, as here, 300 KB are 340.
  expect(sizes.reduce((sum, [, size]) => sum + size, 0) / 1024, JSON.stringify(largest)).toBeLessThan(340)
})
