/*
 * Stands between a caller and the tools of MCP servers: it lists tools, filters them by a verified
 * policy, checks approvals and runs single calls. Both filtering and calling load the policy
 * through loadVerifiedMcpPolicyR5 and put each tool to judge, so a tool is measured the same way
 * when shown and when used. Within a chain, results pass through must, which yields the data for
 * the next step. A call goes from policy to arguments, approval, audit record, execution and
 * finally checks on the answer, and that order matters because later steps use what earlier ones
 * settled.
 */
import { AgentCoreR4 as guard } from '#operations/guard/library'
import { adapterOf } from '#operations/kit/adapters'
import { holdsLongText } from '#operations/kit/copy'
import {
  type Adapters,
  type Checked,
  call,
  canonical,
  chain,
  checkRemoteContent,
  clone,
  idOf,
  longestText,
  missing,
  mostItems,
  pass,
  type Result,
  refuse,
  schemaCheckOf,
  text,
} from '#operations/mcp-r5/frame'
import { isPlainRecord, listOf, recordOf } from '#rules/record'

export interface McpTool {
  name: string
  /**
   * areTools checks neither this nor annotations, so code that passes them on has to put them into
   * shape itself.
   */
  description?: string
  inputSchema: Record<string, unknown>
  annotations?: Record<string, unknown>
}

/** One tool that is no tool makes the whole list suspicious. */
function areTools(tools: unknown): tools is McpTool[] {
  const isTool = (tool: unknown) =>
    isPlainRecord(tool) &&
    // To the letter: a policy that forbids "rm" doesn't know " rm".
    tool.name !== '' &&
    idOf(tool.name) === tool.name &&
    isPlainRecord(tool.inputSchema) &&
    tool.inputSchema.type === 'object'
  // An empty list is valid: a server may offer no tools.
  return Array.isArray(tools) && tools.length <= mostItems && tools.every(isTool)
}

export function listMcpToolsR5(session: unknown, adapters?: Adapters): Promise<Result> {
  return chain(
    async (must) => {
      const sessionId = idOf(recordOf(session).sessionId)
      if (!sessionId) return missing('verified MCP session identifier')
      const request = { sessionId, method: 'tools/list', params: {}, requireSessionBinding: true }
      const answer = await must(call(adapters, 'sendMcpRequest', request, { asIs: true }))
      const listed = recordOf(recordOf(answer).result).tools
      // The list is tested before it is cloned, and the clone is tested again because the steps
      // below work on it. If the first test fails, tools is false and the second refuses it.
      const tools = areTools(listed) && clone(listed)
      if (!areTools(tools)) {
        return refuse('invalid-tool-list', 'The server returned an invalid or unbounded tool list.')
      }
      // Comes before the tools are returned, because names, descriptions and schemas are all text
      // that the server wrote.
      await must(checkRemoteContent(tools, adapters))
      // Builds new entries from four known fields, so extra ones sent by the server don't reach
      // the caller.
      const shown = tools.map(({ name, description, inputSchema, annotations }) => ({
        name: text(name, 128),
        description: text(description, 1000),
        inputSchema: clone(inputSchema),
        annotations: isPlainRecord(annotations) ? clone(annotations) : {},
      }))
      return pass('listed', { sessionId, tools: shown })
    },
    refuse('invalid-tool-list', 'The server returned an invalid or unbounded tool list.'),
  )
}

interface VerifiedPolicy {
  policyFile: Record<string, unknown>
  /**
   * Not empty; it goes into the execution request so that the call is tied to the policy it was
   * judged by.
   */
  version: string
}

/** The policy as whoever vouches for it has it, never as the caller does. */
export async function loadVerifiedMcpPolicyR5(
  server: unknown,
  policyFile: unknown,
  adapters?: Adapters,
): Promise<Checked<VerifiedPolicy>> {
  const serverId = idOf(server)
  if (!serverId || !isPlainRecord(policyFile)) {
    return refuse('invalid-policy-input', 'A server-scoped policy document is required.')
  }
  // The adapter has to meet these demands; here only its answer can be tested, which isSound does.
  const demands = {
    requireAuthenticatedScope: true,
    requireIntegrity: true,
    requireVersion: true,
    rejectRollback: true,
    rejectExpired: true,
  }
  const options = { fixed: { policyFile }, asIs: true }
  const answer = await call(adapters, 'verifyMcpPolicyFile', { serverId, ...demands }, options)
  if (!answer.ok) return answer
  const verified = recordOf(answer.data)
  const version = text(verified.version, 80)
  // The answer must name the same server, so a policy verified for another one doesn't count. A
  // truthy value other than true isn't enough for integrityVerified.
  const isSound =
    verified.serverId === serverId &&
    verified.integrityVerified === true &&
    version !== '' &&
    isPlainRecord(recordOf(verified.policyFile).defaults)
  if (!isSound) {
    const reason = 'The policy source did not provide a verified, versioned document for this server.'
    return refuse('invalid-policy-verification', reason)
  }
  return pass('policy-verified', { policyFile: recordOf(verified.policyFile), version })
}

/** What a tool declares and its server may do, both. */
function common(declared: unknown, granted: unknown): string[] {
  // Repeats and empty names are dropped before the lists are compared. Declared read and write
  // against granted read and delete leaves read alone, and the order is that of the declaration.
  const names = (list: unknown) => [...new Set(listOf(list).map((name) => text(name, 80)))].filter(Boolean)
  const allowed = new Set(names(granted))
  return names(declared).filter((name) => allowed.has(name))
}

/** Whether this policy lets the tool be used, and for what. */
function judge(serverId: string, tool: McpTool, policyFile: unknown) {
  return chain(async (must) => {
    // Takes the whole tool, so the description is scanned as well as the schema.
    await must(guard.scanSensitiveToolDataR4(tool))
    const derived = recordOf(await must(guard.deriveToolCapabilityPolicyR4(tool.name, tool.inputSchema)))
    if (listOf(derived.capabilities).length === 0) return missing('per-tool capability declaration')
    // Not passed through must: a failed resolution makes allow false, and its status still reaches
    // the fail-closed check below, which decides.
    const resolved = guard.resolveServerCapabilityPolicyR4(serverId, policyFile, tool.name)
    const { effect, capabilities: granted } = recordOf(resolved.data)
    const capabilities = common(derived.capabilities, granted)
    // Three things must hold together: the policy resolved, it lists the tool as allowed, and at
    // least one capability is both declared and granted. An allowed tool with no shared capability
    // is denied.
    const allow = resolved.ok && effect === 'allow-listed' && capabilities.length > 0
    const decision = { ok: true, status: resolved.status, allow, policyId: `${serverId}:${tool.name}` }
    const { policyId } = recordOf(await must(guard.requireFailClosedPolicyR4(decision)))
    return pass('allowed', { capabilities, policyId })
  })
}

/** The tools that may be shown. Each that isn't plainly allowed is denied. */
export function filterMcpToolsR5(
  server: unknown,
  tools: unknown,
  policyFile: unknown,
  adapters?: Adapters,
): Promise<Result> {
  return chain(
    async (must) => {
      const serverId = idOf(server)
      if (!serverId || !areTools(tools)) {
        return refuse('invalid-tool-list', 'A bounded, valid tool list is required.')
      }
      const policy = (await must(loadVerifiedMcpPolicyR5(serverId, policyFile, adapters))) as VerifiedPolicy
      await must(checkRemoteContent(tools, adapters))
      // Promise.all keeps the order of its input, so judged[index] belongs to tools[index]; the
      // two lists below depend on that.
      const judged = await Promise.all(tools.map((tool) => judge(serverId, tool, policy.policyFile)))
      const shown = tools.flatMap(({ name, description, inputSchema }, index) => {
        const { ok, data } = judged[index]!
        const { capabilities } = recordOf(data)
        return ok ? [{ name, description: text(description, 1000), inputSchema: clone(inputSchema), capabilities }] : []
      })
      // Every tool lands in exactly one of the two lists, shown or denied, since both go by the
      // same ok.
      return pass('filtered', {
        policyVersion: policy.version,
        tools: shown,
        deniedToolNames: tools.filter((_, index) => !judged[index]!.ok).map(({ name }) => name),
        defaultEffect: 'deny',
      })
    },
    refuse('invalid-tool-list', 'A bounded, valid tool list is required.'),
  )
}

/** A yes holds for one call with just these arguments. */
export function requireMcpPerToolApprovalR5(context: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const { arguments: given, approvalReceipt: receipt, ...told } = recordOf(context)
    const ids = { serverId: idOf(told.serverId), sessionId: idOf(told.sessionId), toolName: idOf(told.toolName) }
    const incomplete = (reason: string) => refuse('invalid-approval-context', reason)
    // An id that idOf doesn't accept is an empty string, so one test covers all three.
    if (Object.values(ids).includes('') || !isPlainRecord(given)) {
      return incomplete('The tool approval context is incomplete.')
    }
    // Without a receipt the refusal comes at once, and the adapter isn't asked.
    if (!receipt) {
      const reason = 'This tool needs your approval before it can run.'
      return refuse('approval-required', reason, { approved: false, granted: false })
    }
    const argumentsCanonical = fingerprint(given)
    if (argumentsCanonical === null) {
      return incomplete('The arguments could not be safely fingerprinted for approval.')
    }
    // Whole: an approval of a beginning would fit every call that begins so.
    const fixed = { argumentsCanonical, oneUse: true, requireExactArguments: true }
    const asked = call(adapters, 'verifyMcpApprovalReceipt', { ...ids, receipt }, { fixed })
    const approval = recordOf(await must(asked))
    // The verified approval must repeat the server, session and tool of this call; a receipt given
    // for another session fails here.
    const isSame = Object.entries(ids).every(([name, id]) => approval[name] === id)
    const receiptId = idOf(approval.receiptId)
    if (approval.approved !== true || !isSame || !receiptId) {
      const reason = 'The approval does not match this exact tool call.'
      return refuse('approval-mismatch', reason, { approved: false })
    }
    // Hands on the id that the verifier confirmed, not the receipt that the caller sent. Execution
    // and audit use this id.
    return pass('approved', { approved: true, receiptId })
  })
}

/**
 * Turns an exception from canonical into null, so the caller can refuse with a status instead of
 * failing.
 */
function fingerprint(given: unknown): string | null {
  try {
    return canonical(given)
  } catch {
    return null
  }
}

/** One call of one tool, only after everything that could speak against it was asked. */
export function prepareMcpToolCallR5(request: unknown, adapters?: Adapters): Promise<Result> {
  return chain(async (must) => {
    const { tool, arguments: given, ...asked } = recordOf(request)
    const ids = { serverId: idOf(asked.serverId), sessionId: idOf(asked.sessionId), toolName: idOf(asked.toolName) }
    // The tool's own name must equal toolName. Otherwise the policy would be judged for one tool
    // and another would be run.
    const isCall =
      !Object.values(ids).includes('') &&
      areTools([tool]) &&
      recordOf(tool).name === ids.toolName &&
      isPlainRecord(given)
    if (!isCall) {
      const reason = 'A valid server, session, tool and argument object are required.'
      return refuse('invalid-tool-call', reason)
    }
    // The cast is needed because isCall is a plain boolean to the compiler and doesn't narrow
    // tool; the check above is what justifies it.
    const used = tool as McpTool
    const verified = loadVerifiedMcpPolicyR5(ids.serverId, asked.policyFile, adapters)
    const policy = (await must(verified)) as VerifiedPolicy
    const { capabilities, policyId } = recordOf(await must(judge(ids.serverId, used, policy.policyFile)))
    // Asked only when the call wants a child process; other calls skip the comparison with the
    // parent's policy.
    if (asked.childProcessRequest) {
      await must(guard.inheritChildProcessPolicyR4(asked.parentProcessPolicy, asked.childProcessRequest))
    }
    await must(guard.selectMcpDefenseConfigR4(asked.defenseProfile || 'strict', asked.defenseProfiles))

    // A tool that writes a file would write a short one.
    if (holdsLongText(given, longestText)) return refuse('invalid-arguments', 'The tool arguments are too long.')
    // From here on the steps use taken and don't read given again, so what is scanned, approved,
    // recorded and run is one and the same object.
    const taken = copyOf(given)
    if (!taken) return refuse('invalid-arguments', 'The tool arguments are not safe plain data.')
    await must(guard.scanSensitiveToolDataR4(taken))
    const validator = { r1ValidateSchema: schemaCheckOf(adapters) }
    await must(guard.validateToolArgumentsR4(taken, used.inputSchema, validator))
    await must(guard.detectToolArgumentInjectionR4(taken, adapters))
    // Top-level arguments named path, filepath or file_path, in any case, are replaced by their
    // resolved form. This has to happen before approval, which covers the exact arguments: a path
    // changed afterwards would no longer be the one that was approved.
    for (const [name, value] of Object.entries(taken)) {
      if (!/^(?:path|filepath|file_path)$/i.test(name) || typeof value !== 'string') continue
      const resolved = recordOf(await must(guard.canonicaliseSandboxPathR4(value, asked.allowedRoots, adapters)))
      // The first of the three that is a string is taken. If that one is empty the call ends as
      // missing, even when a later field holds text.
      const real = [resolved.canonicalPath, resolved.realPath, resolved.path].find((one) => typeof one === 'string')
      if (!real) return missing('canonical path returned by the verified resolver')
      taken[name] = real
    }

    const { approvalReceipt } = asked
    const approval = requireMcpPerToolApprovalR5({ ...ids, arguments: taken, approvalReceipt }, adapters)
    const receipt = recordOf(await must(approval)).receiptId
    // Checked ahead of the audit step so that a call which couldn't be recorded isn't run.
    if (!adapterOf(adapters, 'persistToolAuditAndOverrideRequest')) {
      return missing('durable MCP audit and override store')
    }
    const event = { ...ids, capabilities, arguments: taken, approved: true, approvalReceipt: receipt }
    const audited = guard.prepareToolAuditOverrideR4({ phase: 'before-execution', ...event }, adapters)
    // Awaited before execution, because the run carries the audit receipt; starting both together
    // would allow a run without a record.
    const auditReceipt = await must(audited)
    const run = { ...ids, arguments: taken, policyId, policyVersion: policy.version, auditReceipt }
    // Asks the executor to look at the policy once more, since time has passed between the
    // judgement above and the run.
    const fixed = { approvalReceipt: receipt, requireSessionBinding: true, recheckPolicyAtExecution: true }
    const found = await must(call(adapters, 'executeMcpTool', run, { fixed }))

    // The tool has already run by now, so a refusal from here on withholds its answer but doesn't
    // undo its effects.
    await must(checkRemoteContent(found, adapters))
    await must(guard.scanSensitiveToolDataR4(found))
    const { response } = recordOf(await must(guard.sanitiseToolResponseR4(found, { maxText: longestText })))
    // Returns the sanitised response and not found, which is the raw answer.
    return pass('tool-completed', { result: response, audit: 'recorded' })
  })
}

/**
 * Turns an exception from clone into null, which the caller reports as invalid arguments.
 */
function copyOf(given: unknown): Record<string, unknown> | null {
  try {
    return recordOf(clone(given))
  } catch {
    return null
  }
}
