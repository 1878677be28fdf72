/*
 * Decides what tools, child processes, sandboxes, triggers and driven browsers may do, from
 * policies that arrive as unknown values. The functions stand alone and keep no state between
 * calls. What can't be read ends as missing, refused or denied, and capabilities pass through
 * `common`, so that a tool's or child's list can't widen what it started from. Three functions ask
 * adapters: project trust, the approved run and the check of a link. In the approved run the order
 * matters, because each step needs the answer of the one before.
 */
import { hostOf, isWithin } from '#operations/guard/checks'
import {
  type Adapters,
  callAdapter,
  clean,
  common,
  distinct,
  firstOf,
  hasAdapters,
  type Later,
  missing,
  pass,
  refuse,
  result,
  type Verdict,
} from '#operations/guard/frame'
import { textFrom } from '#operations/kit/read'
import { isPrivateHost } from '#rules/pages/addresses'
import { isRecord, recordOf } from '#rules/record'

/** What a tool, a program, a trigger or a driven browser may do. Without a policy that says otherwise: nothing. */

/** A denied tool is an answer like any other: the caller reads `effect`. */
export function resolveServerCapabilityPolicyR4(server: unknown, policy: unknown, toolName: unknown): Verdict {
  const serverId = clean(server, 100)
  // The defaults must be there, since a tool without an entry of its own lives by them; the
  // overrides may be absent.
  if (!serverId || !isRecord(policy) || !isRecord(policy.defaults)) return missing('per-server capability policy file')
  const tool = clean(toolName, 100)
  const overrides = recordOf(policy.overrides)
  // `Object.hasOwn` keeps a tool called "constructor" from finding an inherited member. The lookup
  // uses the name as given, while the cleaned one serves only the answer. A tool without an entry
  // gets an empty record and so the defaults.
  const own = Object.hasOwn(overrides, textFrom(toolName)) ? overrides[textFrom(toolName)] : {}
  // What is said of this tool and can't be understood is no permission.
  if (!isRecord(own) || own.effect === 'deny')
    return pass('resolved', { serverId, tool, effect: 'deny', capabilities: [] })
  const base = firstOf(policy.defaults.capabilities, 200)
  // An entry without a list of its own keeps the defaults. With one, only names that the defaults
  // hold too remain.
  const capabilities = Array.isArray(own.capabilities) ? common(base, own.capabilities) : base
  return pass('resolved', { serverId, tool, effect: 'allow-listed', capabilities })
}

export function selectMcpDefenseConfigR4(name: unknown, profiles: unknown): Verdict {
  // An inherited name such as "toString" is no profile and ends as missing.
  const profile = isRecord(profiles) && Object.hasOwn(profiles, textFrom(name)) ? profiles[textFrom(name)] : null
  if (!isRecord(profile)) return missing('named MCP defence configuration')
  // A profile that exists but is switched off or has no layers is refused, which tells the caller
  // that the name was right.
  if (profile.enabled !== true || firstOf(profile.layers).length === 0) {
    return refuse('invalid-profile', 'A defence profile must enable at least one layer.')
  }
  return pass('selected', { profile: clean(name, 80), layers: distinct(profile.layers), defaultEffect: 'deny' })
}

/** A program started by another one may do at most what that one may. */
export function inheritChildProcessPolicyR4(parent: unknown, child: unknown): Verdict {
  const own = recordOf(parent).capabilities
  const asked = recordOf(child).capabilities
  // Both lists must be given. A child that names none isn't taken as asking for nothing.
  if (!Array.isArray(own) || !Array.isArray(asked)) return missing('parent and child process policies')
  const capabilities = common(own, asked)
  const granted = new Set(capabilities.map(textFrom))
  // For a parent with read and write and a child asking for write and delete, write is granted and
  // delete is listed here. Both sides are compared as text, in the form `textFrom` gives them.
  const deniedRequested = firstOf(asked, 200).filter((name) => !granted.has(textFrom(name)))
  return pass('inherited', { capabilities, deniedRequested, defaultEffect: 'deny' })
}

export function buildSandboxLimitsNoticeR4(limits: unknown): Verdict {
  const items = firstOf(recordOf(limits).items, 30)
  if (items.length === 0) return missing('verified sandbox limits')
  const lines = items.flatMap((item) => {
    const label = clean(recordOf(item).label, 120)
    const value = clean(recordOf(item).value, 160)
    // An item with only one readable side stays, such as "Memory: "; one with neither is dropped.
    return label || value ? [`${label}: ${value}`] : []
  })
  // Items may be present and still all be unreadable. Without this second check the notice would
  // announce limits and list none.
  if (lines.length === 0) return missing('readable sandbox limits')
  const notice = [
    'This workspace runs with the following limits:',
    ...lines,
    'Actions outside these limits are blocked unless you approve the specific permission requested.',
  ]
  return pass('ready', { notice: notice.join('\n') })
}

export function admitAgentTriggerR4(trigger: unknown, policy: unknown): Verdict {
  if (!isRecord(trigger) || !isRecord(policy)) return missing('agent trigger policy and trigger details')
  const denied = (reason: string) => refuse('denied', reason, { admitted: false })
  // Two of these answers come from the policy and one from the trigger; a missing one counts as
  // no.
  if (![policy.enabled, policy.userApproved, trigger.scopeApproved].every((answer) => answer === true)) {
    return denied('This agent trigger has not been enabled and approved.')
  }
  const { id, event } = trigger
  // Without a list, the policy doesn't limit events; an empty list allows none. Names are compared
  // exactly, including upper and lower case.
  const isAllowed = !Array.isArray(policy.allowedEvents) || policy.allowedEvents.includes(event)
  if (!id || !event || !isAllowed) return denied('The trigger does not meet its admission rules.')
  return pass('admitted', { admitted: true, triggerId: clean(id, 120) })
}

/**
 * Spread into each profile below, so the profiles differ only in their access to files.
 */
const offline = { network: false, processSpawn: false, uploads: false }
const strictness: Readonly<Record<string, object>> = {
  strict: { fileRead: 'project-only', fileWrite: 'project-only', ...offline },
  standard: { fileRead: 'project-only', fileWrite: 'approved-paths-only', ...offline },
  restricted: { fileRead: 'none', fileWrite: 'none', ...offline },
}

export function selectSandboxStrictnessProfileR4(given: unknown): Verdict {
  // An unknown or inherited name selects "strict", and the answer gives the name used, so a caller
  // can tell that its own wasn't taken.
  const name = Object.hasOwn(strictness, textFrom(given)) ? textFrom(given) : 'strict'
  // The controls are copied, so a caller that changes its answer doesn't change the table for the
  // next one.
  return pass('selected', { name, controls: { ...strictness[name] } })
}

/** Only ever asks: what is granted, the user decides elsewhere. */
export function requestMinimalSandboxPermissionR4(denial: unknown): Verdict {
  const { requiredCapabilities, reason } = recordOf(denial)
  // Repeated names are removed before the cut, so they don't use up the five places. Further names
  // are left out of the request.
  const requestedCapabilities = distinct(requiredCapabilities).slice(0, 5)
  if (requestedCapabilities.length === 0) return missing('specific denied-command capability')
  return refuse('approval-required', 'The requested permission has not been granted.', {
    requestedCapabilities,
    granted: false,
    reason: clean(reason, 240) || 'The command requires an additional permission.',
  })
}

export function validateUserPolicyRulesR4(rules: unknown): Verdict {
  // A longer list is refused, not cut, because a cut one would be called valid with rules nobody
  // had looked at. An empty list is valid.
  if (!Array.isArray(rules) || rules.length > 200) return refuse('invalid', 'Policy rules must be a bounded list.')
  // Gathers the places of all invalid rules, not just the first. If the second has an unknown
  // effect and the fourth a blank resource, the answer is 1 and 3, counted from 0.
  const indexes = rules.flatMap((rule, index) => {
    const { effect, resource } = recordOf(rule)
    const isKnown = ['allow', 'deny', 'require-approval'].includes(effect as string)
    return isKnown && typeof resource === 'string' && resource.trim() ? [] : [index]
  })
  if (indexes.length > 0) return refuse('invalid', 'One or more policy rules are invalid.', { indexes })
  return pass('valid', { count: rules.length, saveRequiresStore: true })
}

export function blockDrivenBrowserUploadR4(context: unknown): Verdict {
  if (!isRecord(context)) return missing('driven-browser context')
  // One of the three signs is enough to count as driven, and one of two as an upload. The upload
  // is blocked only when both hold.
  const isDriven = context.driven === true || context.owner === 'agent' || context.mode === 'cloud-browser'
  const isUpload = context.action === 'upload' || context.fileUpload === true
  if (!isDriven || !isUpload) return pass('checked', { allowed: true })
  return refuse('blocked', 'File uploads are blocked while the browser is being driven.', { allowed: false })
}

export function resolveProjectTrustModeR4(project: unknown, adapters?: Adapters): Later<Verdict> {
  if (!hasAdapters(adapters, 'loadProjectTrust')) {
    const reason = 'The project is untrusted until a project-scoped trust record can be checked.'
    return missing('per-project trust store', reason)
  }
  const asked = { projectId: clean(project, 160), defaultMode: 'safe' }
  return callAdapter(adapters, 'loadProjectTrust', asked).then((answer) => {
    if (!answer.ok) return answer
    // Anything but a literal `true` gives the safe mode. A failed answer is handed on above
    // without a mode, so callers must check `ok` before they read one.
    const trusted = recordOf(answer.data).trusted === true
    return pass('resolved', { mode: trusted ? 'trusted' : 'safe', trusted })
  })
}

/** A task runs only after a yes that was checked, and counts as done only after its result was. */
export async function prepareApproveExecuteVerifyR4(
  proposal: unknown,
  approval: unknown,
  adapters?: Adapters,
): Promise<Verdict> {
  if (!isRecord(proposal)) return refuse('invalid-proposal', 'A complete proposal is required.')
  const notDone = { executed: false }
  // Checked before any adapter is called: an approval without a receipt leaves nothing to verify.
  if (!isRecord(approval) || approval.approved !== true || !approval.receiptId) {
    return refuse('approval-required', 'The task has not been approved.', notDone)
  }
  // The result verifier is required up front as well; otherwise a task could run and then have
  // nobody to check it.
  if (!hasAdapters(adapters, 'verifyActionApproval', 'executeApprovedTask', 'verifyTaskResult')) {
    return missing('approval-receipt verifier, approved executor and result verifier')
  }
  const receipt = await callAdapter(adapters, 'verifyActionApproval', { proposal, approval, required: true })
  // The verifier's own answer is replaced by a refusal that says nothing was run, and the executor
  // isn't reached.
  if (!receipt.ok) return refuse('approval-invalid', 'The approval receipt could not be verified.', notDone)
  const run = await callAdapter(adapters, 'executeApprovedTask', { proposal, approval })
  // The executor's answer goes back as it is, with no `executed` added here.
  if (!run.ok) return run
  const execution = run.data
  const verification = await callAdapter(adapters, 'verifyTaskResult', { proposal, execution })
  // Built before the outcome is known, because the task has run either way. A failed verification
  // still says `executed: true`, so a caller shouldn't take it as leave to run the task again.
  const done = { executed: true, execution, verification }
  if (verification.ok) return pass('verified', done)
  const reason = 'The result is not considered complete until verification passes.'
  return result(false, 'verification-failed', done, reason)
}

export function checkBrowserUrlIocR4(link: unknown, adapters?: Adapters): Later<Verdict> {
  const host = hostOf(link)
  // Without a readable host the link is refused at once, and no adapter is needed.
  return host ? checkHost(host, adapters) : refuse('blocked', 'The browser link is not a valid HTTP or HTTPS URL.')
}

async function checkHost(host: string, adapters: Adapters): Promise<Verdict> {
  // Comes before the denylist is loaded, so a private address is blocked even where the list can't
  // be had.
  if (isPrivateHost(host)) return refuse('blocked', 'Local and private network addresses are blocked.', { host })
  const options = { onServer: true, wholeList: 'entries' }
  const loaded = await callAdapter(adapters, 'loadIocDenylist', { versionRequired: true }, options)
  if (!loaded.ok) return loaded
  const entries = firstOf(recordOf(loaded.data).entries, 100_000)
  // An empty list would let each remaining host pass, so it counts as missing.
  if (entries.length === 0) return missing('shipped IOC denylist entries')
  // An entry is either the domain itself or a record that holds it under `domain`.
  const domains = entries.map((entry) => clean(isRecord(entry) ? entry.domain : entry, 255))
  if (!isWithin(host, domains)) return pass('checked', { host })
  return refuse('blocked', 'This link matches the browser safety denylist.', { host })
}
