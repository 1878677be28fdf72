/*
 * Runs the R6 operations against scripted adapters, which answer with set values and record the
 * calls they get. The tests look at the returned status and data, and also at those records,
 * because a refusal must come before the step it is meant to prevent. Where an operation uses R5
 * steps, the doubles for `om6`, `om16` and `pd35` stand apart from the top-level ones, so the
 * steps and the final publish or save can be counted separately.
 */
import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { McpCoreR6 } from '#operations/mcp-r6/library'

test.each([
  [
    { ok: true, found: 1 },
    { ok: true, status: 'completed', data: { ok: true, found: 1 } },
  ],
  [true, { status: 'MISSING' }],
  [{ ok: false }, { status: 'failed', reason: 'The verified adapter denied the operation.' }],
  [new Error('x'), { status: 'adapter-failed' }],
])('an adapter that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ monitorApiHealth: answer })
  // 500 entries are more than the 120 a copy takes, so the recorded request shows the cut.
  const list = Array(500).fill(1)
  const input = { refreshToken: 't', text: 'Bearer abc123def456', list }
  expect(await McpCoreR6.monitorApiHealthR6(input, adapters)).toMatchObject(expected)
  const request = { text: '[redacted]', list: list.slice(0, 120) }
  // The refresh token is gone by its field name and the bearer text is masked, while `readOnly`
  // stands beside the request and not inside it.
  expect(calls).toEqual([['monitorApiHealth', { request, readOnly: true }]])
})

const skills = {
  skillFormat: { ok: true, data: 'f' },
  discoverSkills: { ok: true, data: 'd' },
  installSkillByName: { ok: true, data: 'i' },
}
// The number counts calls to the `om16` adapters: formatting and discovery make 2, an approved
// install makes 3. A refused install stays at 2, which shows that the approval is checked before
// the installer is called.
test.each([
  [{}, 'MISSING', 0],
  [{ formatRequest: {} }, 'preview', 2],
  [{ formatRequest: {}, installRequest: {}, userApproved: true }, 'approval-required', 2],
  [{ formatRequest: {}, installRequest: {}, userApproved: true, approvalReceipt: 'r' }, 'preview', 3],
  [{ formatRequest: {}, persistRegistry: true, registryUserApproved: true }, 'approval-required', 2],
  [{ formatRequest: {}, persistRegistry: true, registryUserApproved: true, registryApprovalReceipt: 'r' }, 'saved', 2],
])('a registry of skills from %j: %s', async (input, status, calls) => {
  const om16 = scripted(skills)
  const { adapters } = scripted({ commitGuidedSkillRegistry: { ok: true } })
  // The commit adapter sits at the top level and the skill adapters under `om16`, as the operation
  // looks for them.
  const answer = await McpCoreR6.createGuidedSkillRegistryR6(input, { ...adapters, om16: om16.adapters })
  expect([answer.status, om16.calls.length]).toEqual([status, calls])
})

test('the head of a skill names its template, if it does', () => {
  const status = (source: string) => {
    const { status, data } = McpCoreR6.parseSkillTemplateFrontmatterR6(source)
    return (data as { template?: string } | null)?.template ?? status
  }
  // Windows line ends, a space before the colon and quotes around the value are all accepted.
  expect(status("---\r\nname: a\r\n template : 'report'\r\n---")).toBe('report')
  // The first `template` line counts even when it is empty; the search must not run on to the next
  // line and find 'b'.
  expect(status('---\ntemplate:\ntemplate: b\n---\n')).toBe('template-field-missing')
  // Two fences with no line between them are no head, and a field after them is not read.
  expect(status('---\n---\ntemplate: a')).toBe('invalid-frontmatter')
})

test('another server stands behind ours only after each step, and a yes', async () => {
  const requests = {
    toolFilterRequest: {},
    toolNamePrefixRequest: {},
    approvalPolicyRequest: {},
    hostedToolsRequest: {},
  }
  const input = { serverConfig: { rf1Live: true, serverId: 's' }, ...requests }
  const answers = { hostedMcpTools: 1, filterMcpToolsTake: 1, prefixMcpToolNames: 1, mcpApprovalPolicies: 1 }
  // Just the keys of `answers` matter: each becomes an adapter that says { ok: true }.
  const om6 = scripted(Object.fromEntries(Object.keys(answers).map((name) => [name, { ok: true }])))
  const pd35 = scripted({ inspectRf1ApiSurface: { ok: true } }).adapters
  const { adapters, calls } = scripted({ publishMcpProxyThroughPd35: { ok: true } })
  const run = (more: object) =>
    McpCoreR6.createMcpProxyR6({ ...input, ...more }, { ...adapters, om6: om6.adapters, pd35 })
  // A null request is noticed before the first step, so nothing has been called.
  expect((await run({ approvalPolicyRequest: null })).status).toBe('invalid-request')
  // Without `rf1Live` the server contract is refused. That is the first step, so none of the `om6`
  // steps may follow, as the empty record below shows.
  expect((await run({ serverConfig: { serverId: 's' } })).status).toBe('NEEDS-BUILDER-REBASE')
  expect(om6.calls).toEqual([])
  // The text 'true' is no approval. The steps have run by now, but the publishing adapter has not
  // been reached.
  expect(await run({ userApproved: 'true' })).toMatchObject({ status: 'approval-required', data: { published: false } })
  expect(calls).toEqual([])
  expect((await run({ userApproved: true })).ok).toBe(true)
})

test('a token is looked at by its name alone', async () => {
  const { adapters, calls } = scripted({ diagnoseAccessTokenByRef: { ok: true, data: { accessToken: 't', age: 3 } } })
  const input = { accessToken: 't', diagnostic: 'expired?' }
  // A raw token without an `authRef` doesn't count as input.
  expect((await McpCoreR6.diagnoseAccessTokenWithoutExposureR6(input, adapters)).status).toBe('MISSING')
  const answer = await McpCoreR6.diagnoseAccessTokenWithoutExposureR6({ ...input, authRef: 'a' }, adapters)
  // The copy of the answer also drops `accessToken`, so a token that the adapter sends back by
  // mistake goes no further.
  expect(answer.data).toEqual({ age: 3 })
  expect(calls).toEqual([
    [
      'diagnoseAccessTokenByRef',
      { authRef: 'a', diagnostic: 'expired?', tokenValueIncluded: false, tokenMayEnterModelContext: false },
    ],
  ])
})

test('findings are put together only when all are there', async () => {
  const { adapters, calls } = scripted({ synthesiseCollectedData: { ok: true } })
  // 'a' answers without an `ok` and still passes, since a collector fails on `ok: false` but not
  // on a lacking `ok`.
  const collectors = scripted({ a: { data: 1 }, b: { ok: false } }).adapters
  const run = (...names: string[]) =>
    McpCoreR6.collectInParallelThenSynthesiseR6({ collectors: names }, { ...adapters, collectors })
  expect((await run('a', 'c')).status).toBe('MISSING')
  expect((await run('a', 'b')).status).toBe('collection-failed')
  expect((await run('a')).ok).toBe(true)
  // The first recorded synthesis holds the finding of 'a' alone, so neither of the two failed runs
  // before it got this far.
  expect(calls[0]![1]).toMatchObject({ findings: [{ ok: true, name: 'a', result: 1 }] })
  // 'Fetch' differs from 'fetch' by its case, and 'a:b' would not pass as a safe name; both must
  // still be reported, even behind forty other entries.
  const requiredTools = [...Array(40).fill('search'), 'Fetch', 'a:b']
  const { data } = McpCoreR6.requireToolPresentR6({ requiredTools, availableTools: ['search', 'fetch'] })
  expect(data).toMatchObject({ missingTools: ['Fetch', 'a:b'] })
})

test('a document of a service comes along whole', async () => {
  const { adapters, calls } = scripted({ importOpenApiSpecAsVaultService: { ok: true } })
  // 300 paths exceed the 160 fields of a copy, and their names contain 'token'. Both would cost
  // entries if the document went through the copy.
  const specDocument = { paths: Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`/token/${index}`, {}])) }
  await McpCoreR6.importOpenApiSpecAsVaultServiceR6({ specDocument }, adapters)
  expect(calls[0]![1]).toMatchObject({ specDocument, requireReviewBeforeEnable: true })
})

test('a role pack is planned, and installed after a yes', async () => {
  const { adapters, calls } = scripted({
    prepareRolePackInstallPlan: { ok: true, data: { id: 1 } },
    commitRolePackAtomicInstall: { ok: true },
  })
  const input = { profile: { name: 'Editor' }, role: 'writer', skillNames: ['a', '-b'], userApproved: true }
  const run = (more: object) => McpCoreR6.prepareRolePackR6({ ...input, ...more }, adapters)
  // The capital letter makes R3 refuse the role, and that happens before any adapter is called;
  // the first recorded call below is therefore the plan of the next run.
  expect((await run({ role: 'Writer' })).status).toBe('invalid-role-pack')
  expect((await run({})).data).toEqual({ id: 1 })
  // `userApproved` is already set in the shared input, so it is the lacking receipt that stops the
  // install.
  expect((await run({ commitInstall: true })).status).toBe('approval-required')
  expect((await run({ commitInstall: true, approvalReceipt: 'r' })).ok).toBe(true)
  expect(calls[0]![1]).toMatchObject({ skillNames: ['a'], commit: false })
  const proof = { principalRef: 'p', adminProofRef: 'a', isAdmin: true, userApproved: true, approvalReceipt: 'r' }
  // The verifier answers with the text 'true', which must not count as the boolean.
  const verifier = scripted({ verifyMarketplaceAdministrator: { ok: true, data: { isAdmin: 'true' } } }).adapters
  expect((await McpCoreR6.prepareAdminGatedMarketplaceInstallR6(proof, verifier)).status).toBe('denied')
})
