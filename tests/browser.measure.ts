/*
 * Measures how fast pictures of a remote page arrive over the app's own HTTP interface, with no
 * user interface in between. `openPage` starts a session and returns its stream of pictures
 * together with a way to act on the page, and each measurement leaves its result in the task's
 * `meta`. The pictures are taken one by one in order, so one that is left unread counts for the
 * next measurement.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SessionOpened, StreamedPicture } from '#rules/wire/live-view-routes'
import type { RunningApp } from './support/app'
import { testOutside } from './support/app-outside'

/** A page with as much on it as others have, whose colour changes at a click, and which then scrolls if it's asked to. */
const page = `<title>Lakes</title><body style="font:18px serif">${'<p>All lakes are frozen, and the mill stands still. <a href="/">More</a></p>'.repeat(300)}
<script>
  onclick = () => { document.body.style.background = document.body.style.background ? '' : 'gold' }
  if (location.search) setInterval(() => scrollBy(0, 3), 16)
</script>`

async function openPage({ address, dataDir }: RunningApp, url: string) {
  const headers = {
    'X-Vexora-Client': readFileSync(join(dataDir, 'client-token'), 'utf8').trim(),
    'Content-Type': 'application/json',
  }
  const ask = async (path: string, body: object) =>
    (await fetch(`${address}/live-view${path}`, { method: 'POST', headers, body: JSON.stringify(body) })).json()
  const { sessionId }: SessionOpened = await ask('/session', { url })
  const stream = await fetch(`${address}/live-view/stream?sessionId=${sessionId}`, { headers })
  const pictures = picturesIn(stream)
  return { pictures, act: (action: string, more: object) => ask('/act', { sessionId, action, ...more }) }
}

async function* picturesIn(stream: Response): AsyncGenerator<StreamedPicture> {
  let text = ''
  for await (const part of stream.body!.pipeThrough(new TextDecoderStream())) {
    const events = (text + part).split('\n\n')
    // The last piece may be an unfinished event and waits for the next part. From `data: 1`, a
    // blank line and `da`, one event is read and `da` is kept.
    text = events.pop()!
    for (const event of events) if (event.startsWith('data: ')) yield JSON.parse(event.slice(6))
  }
}

testOutside('A click in the remote page, until it is seen', async ({ app, world, task }) => {
  world.page('http://lakes.example/', page)
  const { pictures, act } = await openPage(app, 'http://lakes.example/')
  await pictures.next()
  const times: number[] = []
  for (let time = 0; time < 12; time += 1) {
    // Lets the page come to rest, since a late picture of the last click would end the next timing
    // too early.
    await new Promise((over) => setTimeout(over, 300))
    const start = performance.now()
    const done = act('click', { x: 900, y: 400 })
    await pictures.next()
    times.push(performance.now() - start)
    // Awaited only after the time is taken, so that the reply to the click itself doesn't count.
    await done
  }
  // Of the twelve sorted times, index 6 is the seventh, the upper of the two in the middle, so a
  // single slow click hardly matters.
  task.meta.measure = { value: times.sort((a, b) => a - b)[6]!, limit: 200, unit: 'ms' }
})

testOutside('A remote page that moves, from picture to picture', async ({ app, world, task }) => {
  world.page('http://lakes.example/?moves', page)
  const { pictures } = await openPage(app, 'http://lakes.example/?moves')
  // The first picture includes the start of the stream and is left out of the average over the
  // next 40.
  await pictures.next()
  const start = performance.now()
  for (let count = 0; count < 40; count += 1) await pictures.next()
  task.meta.measure = { value: (performance.now() - start) / 40, limit: 100, unit: 'ms' }
})
