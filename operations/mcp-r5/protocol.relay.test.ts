/*
 * Tests our operations against the protocol's own client and server packages, in both directions
 * and for each of two protocol revisions. In the first direction, the adapters of our client
 * operations forward to a server made with the package; in the second, the package's client talks
 * to a small server written here that calls our operations. Everything runs inside the process:
 * requests are handed to a handler or to a replaced fetch, so the address is never dialled. The
 * import of the libraries is there for its effect and comes before operations are called by name.
 */
import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client'
import { createMcpHandler, McpServer } from '@modelcontextprotocol/server'
import { expect, test } from 'vitest'
import { z } from 'zod'
import { scripted } from '#operations/kit/double.fixture'
import '#operations/libraries'
import { call } from '#operations/dispatch'
import { normaliseMcpServerCapabilitiesR5, validateMcpInitialisationR5 } from '#operations/mcp-r5/clients'
import { listMcpToolsR5, prepareMcpToolCallR5 } from '#operations/mcp-r5/tools'
import { recordOf } from '#rules/record'

/** The protocol's own packages stand at the other end. The newer revision knows no greeting: each request says all of it. */
const revisions = ['2025-11-25', '2026-07-28'] as const
type Revision = (typeof revisions)[number]
/**
 * Tells the newer revision by its place in the list, so a third one added at the end would be
 * treated as old.
 */
const isNew = (revision: Revision) => revision === revisions[1]

const address = 'http://local/mcp'
const meta = 'io.modelcontextprotocol'

/**
 * Builds one JSON-RPC request as a client of that revision would send it. The headers repeat the
 * method and the name from the body for both revisions, but only the newer one gets the details of
 * the client in _meta.
 */
function requestOf(revision: Revision, method: string, params: object): Request {
  const told = {
    [`${meta}/protocolVersion`]: revision,
    [`${meta}/clientInfo`]: { name: 'Vexora', version: '1' },
    [`${meta}/clientCapabilities`]: {},
  }
  const headers = {
    'content-type': 'application/json',
    accept: 'application/json, text/event-stream',
    'mcp-protocol-version': revision,
    'mcp-method': method,
    ...('name' in params && { 'mcp-name': String(params.name) }),
  }
  // The fixed id is enough, as each request is answered on its own before the next one is sent.
  // Without an id this would be a notification and would get no result.
  const body = { jsonrpc: '2.0', id: 1, method, params: isNew(revision) ? { ...params, _meta: told } : params }
  return new Request(address, { method: 'POST', headers, body: JSON.stringify(body) })
}

test.each(revisions)('a client made of our operations uses a server of %s', async (revision) => {
  // The capabilities are attached as metadata, so they travel in the JSON schema that the server
  // lists. Without them our side would find no declared capability and would deny the tool.
  const inputSchema = z.object({ n: z.number() }).meta({ 'x-vexora-capabilities': ['maths'] })
  // The handler takes a function that makes a server, not a finished one, so it can make servers
  // as it needs them.
  const make = () => {
    const server = new McpServer({ name: 'probe', version: '1' })
    server.registerTool('double', { inputSchema }, async ({ n }) => ({ content: [{ type: 'text', text: `${n * 2}` }] }))
    return server
  }
  // For the newer revision the handler is told to reject the older way of speaking, so the test
  // cannot pass by falling back to it.
  const server = createMcpHandler(make, isNew(revision) ? { legacy: 'reject' } : undefined)
  const send = async (method: string, params: object) => {
    const response = await server.fetch(requestOf(revision, method, params))
    // The answer comes either as plain JSON or as one server-sent event. Taking off the event's
    // first lines leaves JSON in both cases, and the line breaks at the end do not disturb the
    // parser. More than one event would not parse.
    return JSON.parse((await response.text()).replace(/^event: message\ndata: /, ''))
  }
  const greeting = { protocolVersion: revision, capabilities: {}, clientInfo: { name: 'Vexora', version: '1' } }
  // The newer revision is asked what it supports, the older one is greeted; the same validation
  // must read either answer and find the revision and the server's name.
  const introduction = await (isNew(revision) ? send('server/discover', {}) : send('initialize', greeting))
  expect(validateMcpInitialisationR5(introduction, [revision])).toMatchObject({
    status: 'initialised',
    data: { protocolVersion: revision, serverInfo: { name: 'probe' } },
  })

  // These go into both the receipt and the order below, since the approval must be for the same
  // server, session and tool as the call.
  const ids = { serverId: 's', sessionId: 'x', toolName: 'double' }
  const policyFile = { defaults: { capabilities: ['maths'] } }
  const { adapters } = scripted({
    // This adapter returns the whole JSON-RPC envelope, from which our operations take the result
    // themselves. The adapter that runs the tool, in contrast, has to unwrap the result first.
    sendMcpRequest: async ({ method, params }: { method: string; params: object }) => ({
      ok: true,
      data: await send(method, params),
    }),
    executeMcpTool: async ({ toolName: name, arguments: given }: { toolName: string; arguments: object }) => ({
      ok: true,
      data: recordOf(await send('tools/call', { name, arguments: given })).result,
    }),
    verifyMcpPolicyFile: { ok: true, data: { serverId: 's', integrityVerified: true, version: '1', policyFile } },
    verifyMcpApprovalReceipt: { ok: true, data: { ...ids, approved: true, receiptId: 'r' } },
    toolOutputInjectionCheck: { ok: true },
    toolArgumentInjectionCheck: { ok: true },
    persistToolAuditAndOverrideRequest: { ok: true },
  })
  const { data: listed } = await listMcpToolsR5({ sessionId: 'x' }, adapters)
  // The tool is passed on just as our own listing returned it, so the schema that is judged is the
  // one the server really sent.
  const [tool] = recordOf(listed).tools as { name: string }[]
  const defenseProfiles = { strict: { enabled: true, layers: ['a'] } }
  const order = { ...ids, tool, arguments: { n: 21 }, policyFile, defenseProfiles, approvalReceipt: { id: 1 } }
  // The number 21 goes through the policy, the receipt and the real server and comes back as the
  // text '42', which shows that the tool ran with the argument given.
  expect(await prepareMcpToolCallR5(order, adapters)).toMatchObject({
    status: 'tool-completed',
    data: { result: { content: [{ text: '42' }] } },
  })
})

/**
 * The name must be that of an operation in the r15 library, because the server below passes it on
 * unchanged.
 */
const tools = [
  {
    name: 'parseTerminalOutputLinksR15',
    description: 'What can be opened in the output of a command.',
    inputSchema: { type: 'object', properties: { output: { type: 'string' } }, required: ['output'] },
  },
]

/** A server whose tools are operations that are called by name. */
async function serve(revision: Revision, request: Request): Promise<Response> {
  // A client may try to open a stream with GET. The protocol lets a server without one answer 405,
  // and the client then goes on with POST alone.
  if (request.method !== 'POST') return new Response(null, { status: 405 })
  const { id, method, params } = await request.json()
  // A message without an id is a notification and must not be answered with a result, so it is
  // accepted with an empty reply before a method is looked up.
  if (id === undefined) return new Response(null, { status: 202 })
  const serverInfo = { name: 'Vexora', version: '1' }
  const { capabilities } = recordOf(normaliseMcpServerCapabilitiesR5({ tools: {} }).data)
  // The answers are functions so that only the one asked for is worked out; otherwise each request
  // would run the operation. Each revision knows only its own way of introduction.
  const answers: Record<string, () => unknown> = {
    'tools/list': () => ({ tools }),
    'tools/call': async () => {
      const { ok, data, reason } = await call('r15', params.name, params.arguments)
      // An operation that refuses is still a valid result with isError set, not a protocol error.
      // Its reason thus reaches the caller as readable text, also for a name that does not exist.
      return { isError: !ok, content: [{ type: 'text', text: ok ? JSON.stringify(data) : reason }] }
    },
    ...(isNew(revision)
      ? { 'server/discover': () => ({ supportedVersions: [revision], capabilities }) }
      : { initialize: () => ({ protocolVersion: revision, capabilities, serverInfo }) }),
  }
  const answer = answers[method]
  // The code -32601 is JSON-RPC's own for an unknown method. The reply is still an HTTP success,
  // as the error belongs to the message and not to the transport.
  if (!answer) return Response.json({ jsonrpc: '2.0', id, error: { code: -32601, message: 'Unknown method.' } })
  const more = {
    resultType: 'complete',
    ttlMs: 0,
    cacheScope: 'private',
    _meta: { [`${meta}/serverInfo`]: serverInfo },
  }
  // For the older revision the spread of false adds nothing, so its results keep their plain
  // shape.
  const result = { ...recordOf(await answer()), ...(isNew(revision) && more) }
  return Response.json({ jsonrpc: '2.0', id, result })
}

test.each(revisions)('a client of %s uses our operations as tools', async (revision) => {
  const client = new Client(
    { name: 'probe', version: '1' },
    { versionNegotiation: { mode: isNew(revision) ? 'auto' : 'legacy' } },
  )
  // Replaces the network: each request of the client becomes a Request object and goes directly to
  // the server above.
  const fetch = (url: string | URL, init?: RequestInit) => serve(revision, new Request(url, init))
  await client.connect(new StreamableHTTPClientTransport(new URL(address), { fetch }))
  expect((await client.listTools()).tools).toMatchObject([{ name: tools[0]!.name }])
  const use = async (name: string) => {
    const { isError, content } = await client.callTool({ name, arguments: { output: 'see docs/guide.md:12' } })
    // The flag may be absent from a successful result, so its absence is read as false.
    return [isError ?? false, JSON.stringify(content)]
  }
  expect(await use(tools[0]!.name)).toEqual([false, expect.stringContaining('docs/guide.md')])
  // The unknown operation must come back as a result and not as an exception, or this line would
  // throw before it could compare anything.
  expect(await use('noSuchOperation')).toEqual([true, expect.any(String)])
  await client.close()
})
