/*
 * Opens the two help dialogs on the real page and reads their text: the service status against a
 * network made up for each case, and the problem report against a replaced clipboard. The relay's
 * address and what is known of the nodes live in modules that outlast a test, so they are reset
 * before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { byId } from '#kit/page'
import { RELAY65, useDeployment } from '#relay/deployment'
import { state as relay } from '#relay/nodes'
import { VERSION } from '#rules/version'
import { answers } from '#settings/last-checks'
import { openProblemReport } from '#settings/problem-report'
import { openServiceStatus, refreshServiceStatus76 } from '#settings/service-status'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Hoisted, because the mock below is moved above the imports and needs it there.
 */
const copied = vi.hoisted(() => ({ text: '' }))
vi.mock('#kit/clipboard', () => ({
  copyText: async (text: string) => {
    copied.text = text
    return true
  },
}))

const node = 'https://node.example'

beforeEach(() => {
  freshState()
  openPage()
  useDeployment({ relay: '/relay', token: '', origin: '', liveView: '' })
  // Nodes found or checked by an earlier test would otherwise be counted again.
  Object.assign(relay, { live: [], health: {} })
})

/**
 * Stands in for the relay and its nodes. The list of nodes can always be had, even when nobody
 * else answers; an address that isn't healthy fails as it would offline, by throwing and not by a
 * bad status.
 */
function network(healthy: string[], nodes: string[]): void {
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/vexora-nodes.json')) return Response.json({ nodes })
    if (address.endsWith('/limits') && healthy.length > 0) return Response.json({ ok: true, browser: { ready: true } })
    if (!healthy.includes(address.replace('/health', ''))) throw new TypeError('offline')
    // Groq is false on purpose: a provider that is known to be missing has to read differently
    // from one of which nothing is known.
    return Response.json({ ok: true, providers: { groq: false, gemini: true }, outside: { tavily: true } })
  })
}

// In the second case the relay is listed as a node too and must not be counted twice, so the fleet
// still has 0.
test.each([
  ['a healthy relay without nodes', [RELAY65], [], 'Online', '0 fleet node(s) responded; main backend responded.'],
  [
    'a relay that is its own node',
    [RELAY65],
    [RELAY65],
    'Online',
    '0 fleet node(s) responded; main backend responded.',
  ],
  ['nobody', [], [node], 'Check', 'No relay node responded to the latest check.'],
])('%s', async (_, healthy, nodes, word, line) => {
  useDeployment({ relay: '/relay', token: '', origin: '', liveView: '' })
  // The table was filled before `beforeEach` set the relay, so its address is read again here, and
  // `healthy` only tells whether it answers.
  network(healthy.length > 0 ? [RELAY65] : [], nodes)
  openServiceStatus()
  await refreshServiceStatus76()
  const text = byId('serviceStatusBody76').textContent
  // The settings row for the service status shows this same word.
  expect(answers.services).toBe(word)
  expect(text).toContain(line)
  expect(text).toContain('Node replies are off')
  expect(text).toContain(healthy.length > 0 ? 'Groq: not configured' : 'Groq: status unknown')
  expect(text).toContain(healthy.length > 0 ? 'Browser: configured' : 'Browser: status unknown')
  expect(text).toContain(healthy.length > 0 ? 'Tavily: configured' : 'Tavily: status unknown')
})

test('replies that wait at a node are counted', async () => {
  network([RELAY65, node], [node])
  const job = { chatId: 'a', status: 'running' }
  // Three jobs are pending, but only two are of the type "turn", so two replies are counted.
  Object.assign(late, { VexoJobs20: { _readPending: () => [{ ...job, type: 'turn' }, { ...job, type: 'turn' }, job] } })
  openServiceStatus()
  await refreshServiceStatus76()
  expect(byId('serviceStatusBody76').textContent).toContain(' 2 node replies waiting.')
})

test('a report is copied for the user to read, with what is needed to understand it', async () => {
  openProblemReport('')
  const copy = () => byId('sheetBody132').querySelector<HTMLElement>('[data-copy]')!.click()
  // With an empty text nothing is copied, and the focus goes to the box that has to be filled in.
  copy()
  expect([copied.text, document.activeElement]).toEqual(['', byId('problemReportText76')])
  byId<HTMLTextAreaElement>('problemReportText76').value = ' It stops. '
  copy()
  // Copying is asynchronous, so the text is waited for. The spaces around what the user wrote are
  // gone.
  await vi.waitFor(() => expect(copied.text).toContain('What happened:\nIt stops.'))
  expect(copied.text.split('\n').slice(0, 3)).toEqual([
    'Vexora problem report',
    `Version: ${VERSION.app} (web ${VERSION.webVersion})`,
    'Connection: online',
  ])
})
