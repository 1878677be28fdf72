import { afterAll, beforeAll, type TestContext, vi } from 'vitest'
import { controlNamed } from '#rules/pages/page-controls'
import type { HeldAnswered, SnapshotTaken } from '#rules/wire/live-view-routes'
import { type BrowserApp, plain, startBrowserApp, whole } from '../../../tests/support/browser-app'

/**
 * For sites that keep what was refused and send it later, or send past the page. Some of their ways are only there in the browser that users have, and at
 * a safe address, which it is told these are.
 */
const ofWhole =
  /serviceWorker|caches|fetchLater|WebSocketStream|speculationrules|prefetch|(?<!\.)open\(|window\.open|_blank/
let hosts: string[] = []
export const hostFor = () => {
  hosts.push(`w${hosts.length}.example`)
  return hosts.at(-1)!
}

export let app: BrowserApp

/** For each file that has such sites, since several share what a module holds. */
export function playSlySites(): void {
  hosts = []
  beforeAll(async () => {
    const safe = Array.from({ length: 60 }, (_, place) => `http://w${place}.example`).join()
    app = await startBrowserApp(undefined, `--unsafely-treat-insecure-origin-as-secure=${safe}`)
  })
  afterAll(() => app.end())
}

export const until = <Found>(look: () => Promise<Found>) => vi.waitUntil(look, { interval: 50 })
export const pause = (ms: number) => new Promise((goOn) => setTimeout(goOn, ms))

export type Files = Record<string, string>

/** Scripts and letters by their path, pages by any other. */
export function site(host: string, files: Files): void {
  app.world.says(host as 'a.example', ({ method, path }) => {
    const text = method === 'GET' ? files[path] : undefined
    const [, end = ''] = /\.(js|pdf)$/.exec(path) ?? []
    const type = { js: 'text/javascript', pdf: 'application/pdf' }[end] ?? 'text/html; charset=utf-8'
    if (text === undefined) return { status: method === 'GET' ? 404 : 200, text: '{}' }
    return { status: 200, text, headers: { 'Content-Type': type } }
  })
}

const browserFor = (files: Files) => (ofWhole.test(Object.values(files).join()) ? whole : plain)

export async function visit(
  { onTestFinished }: TestContext,
  files: Files,
  host = hostFor(),
  more: Record<string, unknown> = browserFor(files),
) {
  site(host, files)
  const opened = await app.open(`http://${host}/`, more)
  let { sessionId } = opened
  onTestFinished(async () => void (await app.ask('/close', { sessionId })))
  const ask = <More extends object>(action: string, more = {}) => app.act<More>(sessionId, action, more)
  /** Somebody reads what stands there, as in each task: that pages and scripts of the site are only fetched. Who gives a task of their own does that themselves. */
  let isReading = true
  const act = <More extends object>(action: string, more: { task?: object } & Record<string, unknown> = {}) => {
    if (more.task && 'reads' in more.task) isReading = false
    return ask<More>(action, more)
  }
  const isFetched = (clue: string) => {
    const sent = [...clue.matchAll(/^Sent: (\S+) ([^/\s]+)(\/\S*)$/gm)]
    const isPage = (path: string) => path === '/ws' || (path in files && !/leave/.test(path))
    return sent.every(([, method, to, path]) => method === 'GET' && to!.endsWith(host) && isPage(path!))
  }
  const held = async () => {
    for (;;) {
      const one = (await ask('ping')).state.held?.[0]
      if (!one || !isReading || !isFetched(one.clue ?? '')) return one
      await ask('answer', { held: one.id, say: 'look' })
    }
  }
  const read = async () => {
    if (isReading) await held()
    return (await ask<SnapshotTaken>('snapshot')).snapshot
  }
  const press = async (name: string, task?: object | null) => {
    isReading = !task || !('reads' in task)
    const control = await until(async () => controlNamed(await read(), name))
    const own = { x: control.x, y: control.y }
    const by = { filled: [], order: 'first', reads: true, ...task }
    const pressed = await ask(
      'click',
      task === null ? own : { element: control.i, elementText: control.text, task: by },
    )
    await held()
    return pressed
  }
  return {
    ...{ act, read, press, held },
    arrived: (what: string) =>
      app.world.asked.filter(({ who, method, path }) => who.endsWith(host) && `${method} ${path}` === what).length,
    async answer(say: 'yes' | 'no' | 'look' | 'seen') {
      const one = await until(held)
      return act<HeldAnswered>('answer', { held: one.id, say })
    },
    /** Another task, or the user by himself. */
    async again(path = '/', other = more) {
      await app.ask('/close', { sessionId })
      sessionId = (await app.open(`http://${host}${path}`, other)).sessionId
    },
    goTo: async (path: string, task: object | null = { filled: [] }) => {
      isReading = !task || !('reads' in task)
      const gone = await ask('navigate', {
        url: `http://${host}${path}`,
        ...(task && { task: { reads: true, ...task } }),
      })
      await held()
      return gone
    },
    stayed: async () => (await act('ping')).state.stayed,
  }
}
