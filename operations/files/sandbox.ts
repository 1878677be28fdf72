/*
 * Describes sandbox workspaces and passes sandbox work on to adapters. The manifest and the
 * capability contract are worked out here and grant nothing. Creating a client, loading skills and
 * the rows at the end need an adapter to do the work. Skills go through two steps, discovery and
 * then loading, and a failed discovery stops the second. Steps that run something or change how a
 * sandbox behaves ask for explicit confirmation first.
 */
import { createHostedShellContractR2 } from '#operations/agent-r2/tools'
import {
  call,
  clone,
  fits,
  id,
  invalid,
  isYes,
  needs,
  needsYes,
  noSecrets,
  numberOr,
  present,
  type Result,
  ready,
  record,
  records,
  refuse,
  row,
  text,
  textOr,
  within,
} from '#operations/files/frame'
import { type Adapters, siblingOf } from '#operations/kit/adapters'
import { relativePath } from '#operations/kit/files'
import { type Given, textFrom } from '#operations/kit/read'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { recordOf } from '#rules/record'
import { holdsSecret } from '#tools/guard/secrets'

function buildSandboxWorkspaceManifestR15(given?: Given<'workspaceId' | 'files' | 'createdAt'>) {
  const input = recordOf(given)
  const workspaceId = id(input.workspaceId)
  const entries = records(input.files)
    .map((file) => ({
      path: relativePath(file.path),
      purpose: text(file.purpose, 200),
      required: file.required === true,
    }))
    .filter(({ path }) => path)
  // Of several entries with the same path the first is kept, along with its purpose and required
  // flag. A later entry that marks the path as required changes nothing. The comparison runs on
  // paths already cleaned by relativePath, so spellings it brings to the same form count as one.
  const files = entries.filter(({ path }, index) => entries.findIndex((entry) => entry.path === path) === index)
  if (!workspaceId || files.length === 0) {
    return invalid('A workspace id and at least one safe relative manifest path are required.')
  }
  // The current time is used when none is given. A caller that needs the same manifest twice must
  // therefore supply createdAt.
  const createdAt = numberOr(input.createdAt, Date.now())
  return ready({ workspaceId, files, fileCount: files.length, createdAt }, 'manifest')
}

/**
 * Creating a client and showing the capabilities both build their contract here, so what is shown
 * and what is asked for follow the same limits.
 */
const contractOf = ({ capabilities, skills }: Record<string, unknown>) =>
  createHostedShellContractR2(
    present(capabilities, 20).map((name) => text(name, 30)),
    present(skills, 100),
  )

async function resolveSandboxClientR15(
  given?: Given<'capabilities' | 'skills' | 'workspaceId'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  // The contract is part of the request, so the adapter learns which capabilities and skills were
  // asked for along with the workspace.
  const asked = { workspaceId: id(input.workspaceId), contract: contractOf(input) }
  const absent = 'The client of the sandbox is not available.'
  return call(adapters, 'createSandboxClient', asked, { clientMode: 'adapter-owned' }, absent)
}

/** What a sandbox could be asked for. Nothing is granted here. */
function buildSandboxCapabilitiesR15(given?: Given<'capabilities' | 'skills'>) {
  // Only the capabilities and skills of the contract are passed on, and granted stays false
  // whatever was asked for.
  const { capabilities, skills } = contractOf(recordOf(given))
  return ready({ capabilities, skills, executorRequired: true, granted: false }, 'capability-contract')
}

/** Found first, then brought in; what a skill says in full is read only when it is needed. */
async function loadSandboxSkillsLazilyR15(
  given?: Given<'skillNames' | 'workspaceId'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const names = present(input.skillNames, 30)
    .map((name) => text(name, 100))
    .filter(Boolean)
  // Names left blank by cleaning are already gone here, so a list of blanks is refused like an
  // empty one.
  if (names.length === 0) return invalid('Provide at least one skill name.')
  const library = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
  const asked = { names, scope: 'sandbox' }
  const found = recordOf(await library.discoverSkillsR5(asked, record(recordOf(adapters).mcpAdapters)))
  if (found.ok !== true) {
    return refuse(textFrom(found.status) || 'MISSING', textFrom(found.reason) || 'Skill discovery failed closed.')
  }
  // What goes to the loader is what discovery found, not the names the caller typed. If discovery
  // succeeds but gives neither data nor skills, the loader receives an empty list.
  const skills = clone(found.data ?? found.skills ?? [])
  const absent = 'The loader of skills for sandboxes is not available.'
  const load = { workspaceId: id(input.workspaceId), skills }
  // The fixed term tells the loader to leave the full content of a skill until it is asked for.
  return call(adapters, 'loadSkillsIntoSandbox', load, { fullContentOnDemand: true }, absent)
}

/**
 * Shared by the command and build rows, so both treat an output schema alike: reduced to a record
 * first, then cloned.
 */
const schema = (value: unknown): unknown => clone(record(value))

/**
 * Taking a snapshot and listing them go ahead without confirmation, while resume and restore need
 * it. Instructions, commands and prompts are read with textFrom, which is given no limit, and
 * their length is left to the fits conditions: a command cut short could do something other than
 * what was approved. Some approvals, such as explicitlyApproved and policyPassed, are named in the
 * conditions but not among the fields read for the adapter.
 */
export const sandbox = {
  buildSandboxWorkspaceManifestR15,
  resolveSandboxClientR15,
  buildSandboxCapabilitiesR15,
  loadSandboxSkillsLazilyR15,

  manageSandboxSnapshotsAndResumeR15: row({
    adapter: 'manageSandboxSnapshots',
    reads: { workspaceId: id, action: textOr('snapshot', 20), snapshotId: id, confirmed: isYes },
    needs: [
      [
        ({ workspaceId, action }) => Boolean(workspaceId) && ['snapshot', 'list', 'resume', 'restore'].includes(action),
        'invalid-input',
        'A workspace id and valid snapshot action are required.',
      ],
      [
        ({ action, confirmed }) => confirmed || !['resume', 'restore'].includes(action),
        'approval-required',
        'Resuming or restoring a sandbox requires confirmation.',
      ],
    ],
    absent: 'The snapshots of sandboxes are not available.',
  }),

  resolveSandboxRunAsUserR15: row({
    adapter: 'resolveSandboxRunAsUser',
    reads: { userId: id, workspaceId: id, approvalReceipt: id },
    needs: [
      needs(['userId', 'workspaceId'], 'A verified user id and workspace id are required.'),
      needsYes(['explicitlyApproved'], 'Run-as-user requires explicit approval and a server-side identity check.'),
    ],
    fixed: { noClientCredential: true },
    absent: 'The identity check of the sandbox is not available.',
  }),

  applySandboxBaseInstructionsEscapeHatchR15: row({
    adapter: 'applySandboxBaseInstructions',
    reads: { workspaceId: id, instructions: textFrom },
    needs: [
      needs(['workspaceId', 'instructions'], 'A workspace id and bounded instruction text are required.'),
      fits('instructions', 6000),
      needsYes(
        ['confirmed', 'trustPolicyPassed'],
        'Changing base instructions requires explicit confirmation and a passing trust check.',
      ),
    ],
    fixed: { confirmed: true },
    absent: 'The base instructions of the sandbox cannot be changed here.',
  }),

  runStandaloneCommandR15: row({
    adapter: 'runStandaloneSandboxCommand',
    reads: { command: textFrom, workspaceId: id, timeoutMs: within(1000, 600_000, 30_000), outputSchema: schema },
    needs: [
      needs(['command', 'workspaceId'], 'A command and workspace id are required.'),
      fits('command', 4000),
      [({ command }) => !holdsSecret(command), 'invalid-input', noSecrets],
      needsYes(
        ['confirmed', 'policyPassed'],
        'A standalone command requires explicit approval and a passing command policy.',
      ),
    ],
    whole: ['command'],
    absent: 'The runner of sandbox commands is not available.',
  }),

  runHeadlessBuildR15: row({
    adapter: 'runHeadlessBuild',
    reads: { workspaceId: id, prompt: textFrom, outputSchema: schema },
    needs: [
      needs(['workspaceId', 'prompt'], 'A workspace id and build prompt are required.'),
      fits('prompt', 10_000),
      needsYes(
        ['confirmed', 'policyPassed'],
        'A headless build requires explicit approval and a passing policy check.',
      ),
    ],
    fixed: { maxFiles: 24, repairRounds: 1, undoBeforeWrite: true },
    absent: 'The runner of builds without a chat is not available.',
  }),
}
