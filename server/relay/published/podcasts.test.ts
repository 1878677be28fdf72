/*
 * Takes an episode and its feed through their whole life on a local app: put by one device,
 * refused to another, read by players that send no device headers, and deleted by its owner. The
 * order matters, since the steps rely on the rows that earlier ones have left.
 */
import { expect, test } from 'vitest'
import { deviceHeaders, localApp } from '../../../tests/support/local-app'
import { clientToken } from '../../store'

const base = '/relay/api/podcast'
const [ann, ben] = [deviceHeaders('ann'), deviceHeaders('ben')]
/**
 * Fourteen bytes: 4 to 7 are the '0123' after 'RIFF', and a range that begins at 99 lies outside.
 */
const sound = 'RIFF0123456789'

test('players get an episode in parts, and a feed that names it as they know the server', async () => {
  const { ask, dataDir, request } = localApp({ HOST: '0.0.0.0' })
  const put = (path: string, body: string, device = ann) =>
    request(`http://localhost${base}/${path}`, {
      method: 'PUT',
      headers: { ...device, 'X-Vexora-Client': clientToken(dataDir) },
      body,
    })
  const feed = `<enclosure url="http://localhost:8080/relay/api/podcast/audio/episode-1"/>`
  expect((await put('audio/episode-1', sound)).status).toBe(200)
  expect((await put('feed/series-1', feed)).status).toBe(200)
  expect((await put('audio/episode-1', 'mine now', ben)).status).toBe(403)

  const player = (path: string, headers: Record<string, string> = {}) =>
    request(`http://192.168.1.5:8080${base}/${path}`, { headers })
  const part = await player('audio/episode-1', { Range: 'bytes=4-7' })
  expect([part.status, part.headers.get('Content-Range'), await part.text()]).toEqual([206, 'bytes 4-7/14', '0123'])
  expect((await player('audio/episode-1', { Range: 'bytes=99-' })).status).toBe(416)
  expect(await (await player('audio/episode-1')).text()).toBe(sound)
  expect(await (await player('feed/series-1')).text()).toContain(
    '"http://192.168.1.5:8080/relay/api/podcast/audio/episode-1"',
  )

  // As long as a feed may be, and nothing that ends.
  expect((await put('feed/series-2', 'http://'.repeat(140_000))).status).toBe(200)
  expect((await player('feed/series-2')).status).toBe(200)

  // Deleting matches on the device too, so a stranger's attempt finds nothing: 404, where putting
  // gave 403.
  expect((await ask(`${base}/audio/episode-1`, { method: 'DELETE', headers: ben })).status).toBe(404)
  expect((await ask(`${base}/audio/episode-1`, { method: 'DELETE', headers: ann })).status).toBe(200)
  expect((await player('audio/episode-1')).status).toBe(404)
})
