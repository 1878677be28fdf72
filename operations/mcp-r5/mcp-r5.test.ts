/*
 * Checks the MCP and skill operations without a server or a network: each test scripts the answers
 * of the adapters, runs an operation and compares its status, its data and often the calls that
 * the adapters received. The recorded calls matter as much as the answers, because they show what
 * was sent out and that a refusal came before the next step. The later tests need no adapters and
 * look at skill sources, their order and their packs. Limits are tested on both sides where they
 * decide between two outcomes, such as 300 and 301 entries.
 */
import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { relativePath } from '#operations/kit/files'
import {
  normaliseMcpServerCapabilitiesR5,
  prepareMcpSseTransportR5,
  safeRemoteUrlR5,
  validateMcpClientProfileR5,
  validateMcpInitialisationR5,
} from '#operations/mcp-r5/clients'
import { canonical } from '#operations/mcp-r5/frame'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { listMcpPromptsR5, readMcpResourceR5, receiveMcpNotificationR5 } from '#operations/mcp-r5/prompts'
import {
  buildSkillAuthoringTemplateR5,
  lintSkillSourceR5,
  parseSkillCommandDocumentR5,
} from '#operations/mcp-r5/skill-commands'
import {
  buildSkillPackManifestR5,
  resolveSkillDependenciesR5,
  validateSkillPackR5,
} from '#operations/mcp-r5/skill-packs'
import { normaliseSkillNameR5, parseSkillFrontMatterR5, rankSkillDiscoveryR5 } from '#operations/mcp-r5/skills'
import { filterMcpToolsR5, listMcpToolsR5, prepareMcpToolCallR5 } from '#operations/mcp-r5/tools'

/**
 * Wraps the number 1 in as many lists as there are levels: nested(2) gives [[1]].
 */
const nested = (levels: number): unknown => (levels === 0 ? 1 : [nested(levels - 1)])

// The limits of what may go to an adapter: 16 levels pass and 17 do not, a list of 301 is refused,
// and so is a text of 24,001 characters. Input over a limit is refused whole and not shortened, so
// that no adapter works on half of it.
test.each([
  ['an unsafe name', { constructor: 1 }, { status: 'invalid-input', reason: 'Unsafe object key.' }],
  ['what is too deep', nested(17), { reason: 'Object is too deeply nested.' }],
  ['a list that is too long', Array(301).fill(0), { reason: 'The list is too large.' }],
  ['a text that would be cut', { source: 'x'.repeat(24_001) }, { reason: 'This text is too long.' }],
  ['what just fits', nested(16), { status: 'checked', data: { ok: true } }],
])('an adapter that is to get %s', async (_, input, expected) => {
  // The scripted adapter bears the operation's name without its R5 ending, because that is how the
  // operation looks it up.
  const { adapters } = scripted({ discoverSkills: { ok: true } })
  expect(await McpCoreR5.discoverSkillsR5(input, adapters)).toMatchObject(expected)
})

// Only a real boolean counts as a yes: the string 'true' makes the answer invalid, while null is
// valid data and is kept. A plain refusal becomes 'blocked' with its error as the reason, and a
// scripted Error ends as a status, so the caller has no exception to catch.
test.each([
  [
    { ok: true, data: null },
    { status: 'checked', data: null },
  ],
  [{ ok: 'true' }, { status: 'invalid-adapter-result' }],
  [
    { ok: false, error: 'Busy.' },
    { status: 'blocked', reason: 'Busy.' },
  ],
  [new Error('x'), { status: 'adapter-failed' }],
])('an adapter that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ discoverSkills: answer })
  expect(await McpCoreR5.discoverSkillsR5({ apiKey: { a: 1 } }, adapters)).toMatchObject(expected)
  // The whole value under apiKey is replaced before the adapter sees it, even though it is an
  // object and not a text. The call is recorded exactly once in every row, also where the answer
  // is then rejected.
  expect(calls).toEqual([['discoverSkills', { apiKey: '[redacted]' }]])
})

test('values and paths are written in one way', () => {
  // JavaScript puts integer-like keys first and in numeric order, whatever order they were added
  // in. That is why 2 comes before 10 here, although sorting them as text would give the reverse.
  // The other keys follow by name.
  expect(canonical({ b: 1, a: 2, 10: 3, 2: 4 })).toBe('{"2":4,"10":3,"a":2,"b":1}')
  const paths = ['a\\b.md', './a', 'a/../b', '/a', 'C:/a', 'a//b', 'a/']
  // Only the first path is usable, with its backslash turned into a slash. A leading dot, a step
  // upwards, an absolute path, a drive, a double slash and a slash at the end each give an empty
  // string, so callers must test for that.
  expect(paths.map(relativePath)).toEqual(['a/b.md', '', '', '', '', '', ''])
})

// Plain HTTP, a user name in the address, the query shown and a private IPv6 address are blocked
// outright. A public IP address is neither blocked nor passed but needs approval, and a word
// without a scheme cannot be parsed as a URL at all.
test.each([
  ['https://mcp.example/x', 'url-checked'],
  ['http://mcp.example', 'blocked-url'],
  ['https://me@mcp.example', 'blocked-url'],
  ['https://mcp.example/?author=1', 'blocked-url'],
  ['https://[fd00::1]/', 'blocked-url'],
  ['https://93.184.216.34/', 'approval-required'],
  ['mcp', 'invalid-url'],
])('a server at %s: %s', async (address, status) => {
  expect((await safeRemoteUrlR5(address)).status).toBe(status)
})

// The transport is read without regard to case. A stdio profile needs a runtimeId, and a hosted
// one with an address still lacks something until it has an authRef. Saying 'none' for authMode
// while giving an authRef is a contradiction; it is reported as such although that row has no
// address either.
test.each([
  [{ transport: 'STDIO', runtimeId: 'r' }, 'valid-profile'],
  [{ transport: 'stdio' }, 'MISSING'],
  [{ transport: 'hosted', url: 'https://mcp.example' }, 'MISSING'],
  [{ transport: 'hosted', url: 'https://mcp.example', authRef: 'a' }, 'valid-profile'],
  [{ transport: 'sse', authMode: 'none', authRef: 'a' }, 'invalid-auth-mode'],
  [{ transport: 'ftp' }, 'invalid-profile'],
])('the profile %j: %s', async (profile, status) => {
  // The server identifier is the same for each row, so that only the fields in the table decide
  // the status.
  expect((await validateMcpClientProfileR5({ serverId: 's', ...profile })).status).toBe(status)
})

test('a connection gets a name for its credentials, and never those themselves', async () => {
  const { adapters, calls } = scripted({ openMcpSseTransport: { ok: true, data: { sessionId: 'x' } } })
  const profile = { serverId: 's', transport: 'sse', url: 'https://mcp.example', authRef: 'a' }
  expect((await prepareMcpSseTransportR5(profile, adapters)).data).toEqual({ sessionId: 'x' })
  // The transport is taken out of what is expected, as the adapter's own name already says which
  // one it is. Since toEqual allows no further fields, the credentials' reference and the two
  // flags are all that is added to the server and its address.
  const { transport: _, ...sent } = profile
  const flags = { credentialValuesIncluded: false, requireOriginAndSessionBinding: true }
  expect(calls).toEqual([['openMcpSseTransport', { ...sent, ...flags }]])
  // This profile differs from the accepted one only in its transport, so nothing else can be the
  // cause of the refusal.
  expect((await prepareMcpSseTransportR5({ ...profile, transport: 'hosted' }, adapters)).status).toBe('wrong-transport')
})

test('a server speaks a version that is supported, and is asked only for what is known', () => {
  const answer = { result: { protocolVersion: '2', capabilities: {}, serverInfo: { name: 'n', version: '1', x: 1 } } }
  expect(validateMcpInitialisationR5(answer, ['1', '2'])).toMatchObject({
    status: 'initialised',
    data: { serverInfo: { name: 'n', version: '1' } },
  })
  // An unsupported version is told back, so that the caller can say what the server offered. An
  // empty list of supported versions counts as missing input and does not mean that any version
  // will do.
  expect(validateMcpInitialisationR5(answer, ['1']).data).toEqual({ received: '2' })
  expect(validateMcpInitialisationR5(answer, []).status).toBe('MISSING')
  // Two kinds of entry fall out in different ways. The unknown name sampling is reported under
  // ignoredKeys, whereas prompts is a known name whose value is not an object, and it is dropped
  // without being listed there.
  expect(normaliseMcpServerCapabilitiesR5({ tools: {}, prompts: true, sampling: {} }).data).toEqual({
    capabilities: { tools: {} },
    ignoredKeys: ['sampling'],
  })
})

/**
 * The schema itself declares what the tool may need. The policy below grants file.read but not x,
 * which is why a shown tool ends up with file.read alone.
 */
const schema = { type: 'object', properties: { path: { type: 'string' } }, 'x-vexora-capabilities': ['file.read', 'x'] }
const tool = (name: string, inputSchema: object = schema) => ({ name, inputSchema })
/**
 * A denial may be written as an object with an effect or as the bare word; the overrides hold both
 * forms, and both must keep a tool out.
 */
const policyFile = {
  defaults: { capabilities: ['file.read'] },
  overrides: { rm: { effect: 'deny' }, 'reset-password': { effect: 'deny' }, mv: 'deny' },
}
/**
 * A call that is complete in every respect. The rows further down each change one field of it, so
 * the status they get can be traced to that field.
 */
const request = {
  serverId: 's',
  sessionId: 'x',
  toolName: 'read',
  tool: tool('read'),
  arguments: { path: 'a/../b.txt' },
  policyFile,
  defenseProfiles: { strict: { enabled: true, layers: ['a'] } },
  allowedRoots: ['/w'],
  approvalReceipt: { id: 1 },
}
/**
 * Answers for the whole path of a call, where found is what the tool itself gives back. The
 * receipt repeats the server, session and tool of the request above, and the path adapter gives
 * the same canonical path whatever it is asked.
 */
const checks = (found: unknown) => ({
  verifyMcpPolicyFile: { ok: true, data: { serverId: 's', integrityVerified: true, version: '3', policyFile } },
  toolOutputInjectionCheck: { ok: true },
  toolArgumentInjectionCheck: { ok: true },
  resolveSandboxPath: { ok: true, data: { canonicalPath: '/w/b.txt' } },
  verifyMcpApprovalReceipt: {
    ok: true,
    data: { approved: true, serverId: 's', sessionId: 'x', toolName: 'read', receiptId: 'r1' },
  },
  persistToolAuditAndOverrideRequest: { ok: true, data: { audit: 1 } },
  executeMcpTool: { ok: true, data: found },
})

// Besides the three denied tools, 'odd' falls out because its schema declares no capabilities, and
// 'other' carries an apiKey in its schema. The denied names come back in the order in which the
// tools were given.
test('only tools are shown that may do what they declare', async () => {
  const denied = ['rm', 'reset-password', 'mv']
  const tools = [
    tool('read'),
    ...denied.map((name) => tool(name)),
    tool('odd', { type: 'object' }),
    tool('other', { ...schema, apiKey: 1 }),
  ]
  const { adapters } = scripted(checks(null))
  const { data } = await filterMcpToolsR5('s', tools, policyFile, adapters)
  expect(data).toMatchObject({
    policyVersion: '3',
    tools: [{ name: 'read', capabilities: ['file.read'] }],
    deniedToolNames: [...denied, 'odd', 'other'],
  })
  // A tool without a usable name spoils the whole list instead of being left out: an empty object
  // and a name with a space in front both do so, even beside valid tools.
  for (const odd of [{}, tool(' rm')]) {
    expect((await filterMcpToolsR5('s', [...tools, odd], policyFile, adapters)).status).toBe('invalid-tool-list')
  }
})

// The columns are the change to the request, what the tool returns, the expected status and
// whether the tool ran. The last row ran although its status is a refusal, because a secret in a
// result can only be found afterwards; the secret in the arguments is found before.
test.each([
  ['a yes for just this call', {}, { text: 'hi' }, 'tool-completed', true],
  ['no yes', { approvalReceipt: null }, {}, 'approval-required', false],
  ['a text that would be cut', { arguments: { text: 'x'.repeat(24_001) } }, {}, 'invalid-arguments', false],
  ['arguments with a secret', { arguments: { apiKey: 'k' } }, {}, 'sensitive-data-found', false],
  ['another tool than the listed one', { toolName: 'write' }, {}, 'invalid-tool-call', false],
  ['a result with a secret', {}, { cookie: 'x' }, 'sensitive-data-found', true],
])('a tool is called with %s', async (_, change, found, status, hasRun) => {
  const { adapters, calls } = scripted(checks(found))
  const answer = await prepareMcpToolCallR5({ ...request, ...change }, adapters)
  expect(answer.status).toBe(status)
  const run = calls.find(([name]) => name === 'executeMcpTool')
  expect(Boolean(run)).toBe(hasRun)
  // The tool receives the resolved path and not the 'a/../b.txt' that was asked for. The policy
  // identifier joins the server and the tool, here 's:read'.
  if (hasRun) expect(run![1]).toMatchObject({ arguments: { path: '/w/b.txt' }, policyId: 's:read', policyVersion: '3' })
  const receipt = calls.find(([name]) => name === 'verifyMcpApprovalReceipt')?.[1]
  // The approval is checked against the arguments after their paths were resolved, so what was
  // approved and what is run are the same text. It is also marked for a single use.
  if (hasRun) expect(receipt).toMatchObject({ argumentsCanonical: '{"path":"/w/b.txt"}', oneUse: true })
})

// Both path and file_path must go through the path adapter. As that adapter is scripted with one
// answer, the two different inputs arrive as the same canonical path; an argument that was passed
// over would still show its original text.
test('each path among the arguments stays within its folder', async () => {
  const { adapters, calls } = scripted(checks({}))
  await prepareMcpToolCallR5({ ...request, arguments: { path: 'a', file_path: '../b' } }, adapters)
  const run = calls.find(([name]) => name === 'executeMcpTool')
  expect(run![1]).toMatchObject({ arguments: { path: '/w/b.txt', file_path: '/w/b.txt' } })
})

// The check refuses, so sanitiseMcpContent must not appear among the calls although it is scripted
// to agree.
test('what a server sends is checked before anybody reads it', async () => {
  const session = { sessionId: 'x' }
  const { adapters, calls } = scripted({
    sendMcpRequest: { ok: true, data: { result: { contents: [] } } },
    toolOutputInjectionCheck: { ok: false, status: 'blocked' },
    sanitiseMcpContent: { ok: true },
  })
  expect((await readMcpResourceR5(session, 'file:///a', adapters)).status).toBe('blocked')
  expect(calls.map(([name]) => name)).toEqual(['sendMcpRequest', 'toolOutputInjectionCheck'])
  // The method ping is known to the protocol but is no notification. It is refused before an
  // adapter is needed, which is why none is given.
  expect((await receiveMcpNotificationR5(session, { method: 'ping' })).reason).toBe(
    'Only notification methods may be received here.',
  )
})

// The rest parameter collects the last two columns, first the status for tools and then the one
// for prompts. A list of exactly 300 is accepted and 301 are refused whole. The entries are all
// the same, so repeated names do not spoil a list.
test.each([
  [300, 'listed', 'listed'],
  [301, 'invalid-tool-list', 'invalid-prompt-list'],
])('of a server with %i tools and prompts: %s, %s', async (count, ...expected) => {
  const result = { tools: Array(count).fill(tool('read')), prompts: Array(count).fill({ name: 'ask' }) }
  const { adapters } = scripted({
    sendMcpRequest: { ok: true, data: { result } },
    toolOutputInjectionCheck: { ok: true },
  })
  const session = { sessionId: 'x' }
  const answers = [await listMcpToolsR5(session, adapters), await listMcpPromptsR5(session, adapters)]
  expect(answers.map(({ status }) => status)).toEqual(expected)
})

const head = (...lines: string[]) => ['---', ...lines, '---', 'Body'].join('\n')

// Up to 79 lines may stand between the dashes, and 80 are too many. Name repeats name, as case
// does not tell keys apart. List items must be indented, a list in brackets is reported as
// unsupported and not as invalid, and a space after the opening dashes means that there is no head
// at all.
test.each([
  [
    head('name: a', 'tags:', "  - 'one'", '# note', '  - two'),
    { metadata: { name: 'a', tags: ['one', 'two'] }, body: 'Body' },
  ],
  [head(...Array(79).fill('')), { metadata: {}, body: 'Body' }],
  [head(...Array(80).fill('')), 'invalid-front-matter'],
  [head('name: a', 'Name: b'), 'invalid-front-matter'],
  [head('tags:', '- one'), 'invalid-front-matter'],
  [head('tags: [a]'), 'unsupported-yaml'],
  [head("name: ''"), { metadata: { name: '' }, body: 'Body' }],
  ['--- \nname: a', 'missing-front-matter'],
])('the head of a skill: %j', (source, expected) => {
  // Each source is tried again with Windows line endings, which must change neither the fields,
  // the body nor the status.
  for (const text of [source, source.replaceAll('\n', '\r\n')]) {
    const { status, data } = parseSkillFrontMatterR5(text)
    expect(data && status === 'parsed' ? data : status).toEqual(expected)
  }
})

test('skills are named and found', () => {
  expect(normaliseSkillNameR5('  Web Search!! ').data).toEqual({ name: 'web-search' })
  // A name from which nothing usable is left is refused, and so is one of 70 characters, which is
  // not shortened.
  expect(['---', 'x'.repeat(70)].map((name) => normaliseSkillNameR5(name).ok)).toEqual([false, false])
  const skills = [
    { name: 'pdf-tools', description: 'Export documents' },
    { name: 'a', description: 'b' },
  ]
  // One word of the query is in the skill's name and the other in its description, which together
  // give 4. The second skill matches neither and is absent from the list, not merely placed last.
  expect(rankSkillDiscoveryR5('pdf export', skills).data).toEqual({
    items: [{ name: 'pdf-tools', score: 4, description: 'Export documents' }],
  })
})

const skill = (name: string, ...dependencies: string[]) => ({ name, description: 'd', version: '1', dependencies })

test('skills come after those that they need', () => {
  const order = (...skills: object[]) => resolveSkillDependenciesR5(skills).data
  // The input is in exactly the wrong order, as c needs b and b needs a, so the result cannot come
  // from keeping the order given.
  expect(order(skill('c', 'b'), skill('b', 'a'), skill('a'))).toEqual({ order: ['a', 'b', 'c'] })
  // The circle of a and b is reported once, by the skill where it was entered. Where something is
  // missing or circular, no order is returned at all, and a dependency whose name is no valid one
  // counts as missing too.
  expect(order(skill('a', 'b'), skill('b', 'a'))).toEqual({ missing: [], cycles: ['a'] })
  expect(order(skill('a', 'x', '?'))).toEqual({ missing: ['x', '?'], cycles: [] })
})

test('what is wrong with one skill is said, and where', () => {
  expect(buildSkillPackManifestR5('pack', [skill('a'), {}])).toMatchObject({
    status: 'invalid-skill',
    data: { index: 1 },
  })
  expect(resolveSkillDependenciesR5([{}])).toMatchObject({ status: 'invalid-skill', data: { index: 0 } })
  const odd = { status: 'invalid-front-matter', data: { line: 3 } }
  expect(parseSkillCommandDocumentR5(head('description: d', 'no field'))).toMatchObject(odd)
  expect(lintSkillSourceR5(head('description: d', 'no field'))).toMatchObject(odd)
})

test('a pack that was built is valid, and one that was changed is looked at again', () => {
  // The builder and the validator must agree on how many files a skill may have, so a pack with a
  // hundred of them goes through both.
  const files = Array.from({ length: 100 }, (_, index) => `f${index}`)
  const pack = buildSkillPackManifestR5('Pack', [{ ...skill('a'), files }]).data as { skills: object[] }
  expect(validateSkillPackR5(pack)).toMatchObject({ status: 'valid', data: { skillCount: 1 } })
  // With the same skill in twice, only the second is named for another look, at index 1; the first
  // keeps its place.
  expect(validateSkillPackR5({ ...pack, skills: [...pack.skills, ...pack.skills] }).data).toEqual({ indexes: [1] })
})

test('a template passes the look that finds what a skill must not hold', () => {
  const { source } = buildSkillAuthoringTemplateR5('Notes', 'Writes notes.').data as { source: string }
  expect(source.split('\n')).toHaveLength(19)
  // The field evaluated stays false because linting reads the source as text and runs nothing.
  expect(lintSkillSourceR5(source)).toMatchObject({ status: 'lint-passed', data: { name: 'notes', evaluated: false } })
  // One text that breaks four rules at once, with EVAL in capitals and a space before its bracket.
  // The issues do not follow the order of the text: the placeholder stands before the key here,
  // yet it is reported last.
  const bad = `${source}\n  curl x\nEVAL (1) {{a b}} api_key = "abcdef"\nshell`
  const { issues } = lintSkillSourceR5(bad).data as { issues: { kind: string }[] }
  expect(issues.map(({ kind }) => kind)).toEqual([
    'dynamic-execution',
    'embedded-secret',
    'shell-instruction',
    'invalid-placeholder',
  ])
})
