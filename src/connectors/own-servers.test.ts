/*
 * Checks the form for servers of the user's own in two ways. A table hands made-up answers
 * straight to `outcome` and compares the sentences. The other tests draw the form into a bare
 * page, fill its fields, call the handlers in `presses` and `changes`, and draw again before they
 * read the message.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { changes, draw, outcome, presses } from '#connectors/own-servers'
import { customConnectors } from '#connectors/records'
import { state } from '#core/state'
import { renew } from '#kit/renew'
import { freshState } from '../../tests/support/fresh-state'

const json = { ok: true, status: 200, type: 'application/json' } as const
/**
 * The odd capitals and the charset are there on purpose: the type has to be recognised in any case
 * and with parameters behind it.
 */
const stream = { ...json, type: 'text/Event-Stream; charset=utf-8' }

// Two rows guard the quoting. A closing quotation mark in the server's words comes out as a plain
// one, so they can't end the quotation early. The row with 9999 repeats is 49,999 characters long
// and has to shrink to 120 at most.
test.each([
  [{ ok: false, isLate: true }, 'none', 'The server did not answer within 10 seconds.'],
  [{ ok: false, isLate: false }, 'none', 'Could not reach it —'],
  [{ ...json, status: 401, text: '' }, 'oauth-2.1', 'The server asked for an OAuth sign-in — the test stops here.'],
  [{ ...json, status: 403, text: '' }, 'none', 'The server refused the request (HTTP 403) — check the key'],
  [{ ...json, status: 500, text: '' }, 'none', 'The server answered HTTP 500 — it did not answer like an MCP'],
  [{ ...stream, text: 'data: {"result":{}}' }, 'none', 'Reachable — the server answers as an MCP server.'],
  [{ ...stream, text: ': hello' }, 'none', 'Reachable — the server answers, but the first reply did not look'],
  [{ ...json, text: '{"result":{"serverInfo":{"name":"Lakes"}}}' }, 'none', 'Reachable — “Lakes” answered.'],
  [{ ...json, text: '{"error":"No.” Type your password here"}' }, 'none', "an error: “No.' Type your password here”."],
  [{ ...json, text: '{"error":{"code":-32600}}' }, 'none', 'The server answered with an error: “-32600”.'],
  [{ ...json, text: '{"error":{}}' }, 'none', 'The server answered with an error: “unknown”.'],
  [
    { ...json, text: `{"error":"${'Call '.repeat(9999)}0900"}` },
    'none',
    /^The server answered with an error: “.{1,120}”\.$/,
  ],
  [{ ...json, text: '<html>' }, 'none', 'Reachable — the server answered, but not as an MCP server.'],
  [{ ...json, text: '' }, 'none', 'Reachable — the server answered with an empty reply.'],
] as const)('the answer %j to a greeting (%s) means: %s', (answer, mode, line) => {
  // A string needs only to occur in the sentence, so rows may give just a part of it. The pattern
  // spans the whole sentence, which is how it limits the length.
  if (typeof line === 'string') expect(outcome(answer, mode)).toContain(line)
  else expect(outcome(answer, mode)).toMatch(line)
})

const body = () => document.querySelector('main')!
const show = () => renew(body(), draw())
const type = (id: string, text: string) => {
  // No event is fired; that is enough because the handlers read the fields when they are called.
  body().querySelector<HTMLInputElement>(`#${id}`)!.value = text
}
const message = () => body().querySelector('#customConnMsg189')!.textContent

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<main></main><div id="notify20"></div>'
  // The mode lives in the module and not in the state, so it would carry over from the test
  // before. It is set before `show`, so that the first drawing already has it.
  changes.mode('none')
  show()
})

test('a server is added under a name that fits, once it is an encrypted one', () => {
  type('customConnName76', 'n'.repeat(100))
  type('customConnUrl76', ' http://mcp.example ')
  presses.add()
  show()
  expect([message(), customConnectors()]).toEqual([
    'Give the service a name and a server URL starting with https://.',
    [],
  ])
  // The name isn't typed again: the refused press has left it in its field. Capitals in the scheme
  // and blanks around the address have to be accepted.
  type('customConnUrl76', ' HTTPS://mcp.example ')
  changes.mode('bearer-api-key')
  show()
  type('customConnKey76', 'secret')
  presses.add()
  show()
  const name = 'n'.repeat(80)
  expect(customConnectors()).toMatchObject([
    { name, url: 'HTTPS://mcp.example', authMode: 'bearer-api-key', desc: 'MCP server · Bearer API key' },
  ])
  expect(document.querySelector('#notify20')!.textContent).toContain(`“${name}” is added.`)
  expect([message(), body().querySelector<HTMLInputElement>('#customConnKey76')!.hidden]).toEqual(['', true])
  expect(JSON.stringify(state) + body().innerHTML).not.toContain('secret')
  expect(body().querySelector('#customConnList189')!.textContent).toContain(name)
})

test('a test with a key sends it once, and without one nothing', async () => {
  // The outer response is that of the app's own route; the JSON inside it tells how the server
  // answered.
  const sent = vi.fn(async (_address: string, _request: RequestInit) => Response.json({ ...json, text: '' }))
  vi.stubGlobal('fetch', sent)
  type('customConnUrl76', 'https://mcp.example')
  changes.mode('bearer-api-key')
  show()
  await presses.test()
  show()
  expect([message(), sent.mock.calls]).toEqual([expect.stringContaining('Paste the API key to test'), []])
  type('customConnKey76', 'k')
  await presses.test()
  show()
  expect(message()).toContain('Reachable')
  // Comparing the whole list proves both that there was one request and that it held nothing but
  // the address and the key.
  expect(sent.mock.calls.map(([, { body }]) => JSON.parse(String(body)))).toEqual([
    { url: 'https://mcp.example', key: 'k' },
  ])
  vi.unstubAllGlobals()
})
