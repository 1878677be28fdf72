/*
 * Plans role packs, hands drafts of skills and templates to their builders, and guards the install
 * from a marketplace. A role pack passes the R3 checks first, then gets a plan, and is committed
 * in a second adapter call if that was asked for and approved. The many skill builders are made
 * from one table, so a row is enough to add another. Operations that would need a marketplace end
 * in the shared `noMarketplace` refusal.
 */
import { validateToolArgumentsR3 } from '#operations/agent-r3/policy'
import { createAgentProfileR3, createNamedSubagentRoleR3 } from '#operations/agent-r3/teams'
import {
  call,
  handOn,
  isApproved,
  missing,
  namesFrom,
  noMarketplace,
  type Operation,
  operations,
  refuse,
  text,
} from '#operations/mcp-r6/frame'
import { listOf, recordOf } from '#rules/record'

/** An agent with its skills, connectors and commands: planned first, installed whole or not at all. */
const prepareRolePackR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const profile = createAgentProfileR3(input.profile ?? {})
  const role = createNamedSubagentRoleR3(text(input.role, 64), input.context ?? {}, input.parentRun ?? {})
  // Both are checked before any adapter is asked, and one refusal is enough: a role of 'Writer'
  // fails although the profile is fine.
  if (!profile.ok || !role.ok) {
    return refuse('invalid-role-pack', 'R3 did not accept the supplied profile and named role.')
  }
  // Each list is cut to 40 entries. Skill names are also checked one by one, so ['a', '-b'] leaves
  // ['a']; the references are passed on without such a check.
  const pack = {
    profile: profile.data,
    subagentRole: role.data,
    skillNames: namesFrom(listOf(input.skillNames).slice(0, 40)),
    connectorRefs: listOf(input.connectorRefs).slice(0, 40),
    commandRefs: listOf(input.commandRefs).slice(0, 40),
  }
  const requiredOm16Entrypoint = 'installSkillByNameR5'
  // Laid over the pack, so this call remains a plan: `commit` is false even when the caller asks
  // for the install.
  const demands = {
    requiresOm16SkillStore: true,
    requiredOm16Entrypoint,
    requiresAtomicCommit: true,
    marketplaceRequired: false,
    commit: false,
  }
  const absent =
    'No verified role-pack preparation adapter is available. Skills go through installSkillByNameR5, connectors and commands through verified stores; no marketplace is assumed.'
  const plan = await call(adapters, 'prepareRolePackInstallPlan', pack, demands, absent)
  // One line for two endings: a failed plan is returned as the refusal it is, and a good one is
  // returned as the result when no install was asked for.
  if (!plan.ok || input.commitInstall !== true) return plan
  // The approval comes after the plan, and the refusal includes that plan with `committed: false`,
  // so the user can decide on something concrete.
  if (!isApproved(input.userApproved, input.approvalReceipt)) {
    const reason = 'A role-pack install needs explicit user approval and a verified approval receipt.'
    return refuse('approval-required', reason, { plan: plan.data, committed: false })
  }
  // What is committed is the plan that the adapter returned in this same run, not one taken from
  // the caller's input.
  const order = { plan: plan.data, approvalReceipt: text(input.approvalReceipt, 180), requiredOm16Entrypoint }
  // The commit adapter is told to install the pack as one piece and to undo it on failure; the
  // work itself lies with that adapter.
  const fixed = { atomic: true, rollbackOnFailure: true }
  const noCommit = 'No verified atomic role-pack commit adapter is available.'
  return call(adapters, 'commitRolePackAtomicInstall', order, fixed, noCommit)
}

const buildTypedPseudocodeSkillContractR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const schema = input.schema ?? {}
  const validatedArguments = input.arguments ?? {}
  // Arguments are checked against the schema before the adapter sees them. On failure the whole
  // validation goes back as data, so the caller can see what did not fit.
  const r3Validation = validateToolArgumentsR3(validatedArguments, schema)
  if (!r3Validation.ok) {
    return refuse('invalid-contract-input', 'The supplied arguments do not pass R3 validation.', r3Validation)
  }
  // Carries the very arguments and schema that were validated, together with the outcome, so the
  // builder needn't read the raw input again.
  const payload = { pseudocode: input.pseudocode ?? '', schema, validatedArguments, r3Validation }
  const absent = 'No verified pseudocode-contract parser or type mapper exists.'
  const fixed = { executeSkillSource: false }
  return call(adapters, 'buildTypedPseudocodeSkillContract', payload, fixed, absent)
}

/** Who may install is told by whoever knows the user, never by the request. */
const prepareAdminGatedMarketplaceInstallR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // Two references are taken from the input and nothing else; an `isAdmin: true` beside them is
  // not read.
  const proof = { principalRef: text(input.principalRef, 180), adminProofRef: text(input.adminProofRef, 180) }
  if (!proof.principalRef || !proof.adminProofRef) {
    const reason =
      'A trusted administrator proof reference and principal reference are required; a caller-supplied isAdmin boolean is not trusted.'
    return missing('', reason)
  }
  const fixed = { operation: 'marketplace-install' }
  const absent = 'A trusted identity/admin verifier is not available.'
  const verified = await call(adapters, 'verifyMarketplaceAdministrator', proof, fixed, absent)
  if (!verified.ok) return verified
  // A successful answer is not yet a yes. The field must be the literal true, so { isAdmin: 'true'
  // } is denied.
  if (recordOf(verified.data).isAdmin !== true) {
    const reason = 'The trusted identity service did not confirm marketplace administrator access.'
    return refuse('denied', reason)
  }
  // Even an approved request of a confirmed administrator ends in a refusal, as `noMarketplace` is
  // MISSING. The two outcomes tell the caller whether an approval or an install source is lacking.
  return isApproved(input.userApproved, input.approvalReceipt)
    ? noMarketplace
    : refuse('approval-required', 'The user must approve this installation explicitly.')
}

const unbranded = { noProviderAttribution: true }
const draft = { draftOnly: true }
const media = { draftOnly: true, noUnverifiedMediaFetch: true }
/**
 * The key is the public name of the operation. The row holds the words that describe the source
 * and the constraints that go to the builder.
 */
const packs = {
  buildFrontendDevSkillPackR6: ['frontend-dev skill pack', unbranded],
  buildFullstackDevSkillPackR6: ['fullstack-dev skill pack', unbranded],
  buildAndroidNativeDevSkillPackR6: ['android-native-dev skill pack', unbranded],
  buildIosApplicationDevSkillPackR6: ['ios-application-dev skill pack', unbranded],
  buildFlutterDevSkillPackR6: ['flutter-dev skill pack', unbranded],
  buildReactNativeDevSkillPackR6: ['react-native-dev skill pack', unbranded],
  buildShaderDevSkillPackR6: ['shader-dev skill pack', unbranded],
  buildDiagramToAnimatedSlidesSkillR6: ['diagram walkthrough to animated slide deck skill', draft],
  buildFrontendDesignSkillR6: ['frontend-design skill for the builder', draft],
  buildVideoToSkillCreatorR6: ['video-to-skill creator', media],
  buildTutorialVideoToIllustratedPdfSkillR6: ['tutorial video to illustrated PDF', media],
  buildProjectLoreIndexR6: [
    'project lore index',
    { workspaceScoped: true, requireFileReadAdapter: true, noGuessedPaths: true },
  ],
  buildLivingWikiForProjectsR6: [
    'living wiki for built projects',
    { workspaceScoped: true, scheduleOnlyThroughVerifiedStore: true, noBackgroundPromise: true },
  ],
} as const

/**
 * The adapter's name is the key without its ending: `buildShaderDevSkillPackR6` asks for
 * `buildShaderDevSkillPack`. Renaming a key therefore also changes which adapter is looked up.
 */
const builders = Object.entries(packs).map(([name, [sourceTake, constraints]]) => {
  // The constraints stay nested under their own key, so a row can't switch on shell execution or
  // credentials by a field of the same name.
  const fixed = {
    sourceTake,
    mode: 'draft-only',
    executeSkillSource: false,
    executeShell: false,
    includeCredentials: false,
    constraints,
  }
  const absent = `No verified skill-pack builder or store adapter exists for: ${sourceTake}.`
  return [name, handOn(name.replace(/R6$/, ''), fixed, absent)]
})

/**
 * `Object.fromEntries` loses the exact keys, and the cast brings them back from the table. It
 * holds because `builders` makes one entry for each row under an unchanged name.
 */
export const packsAndTemplates = {
  ...(Object.fromEntries(builders) as Record<keyof typeof packs, Operation>),
  ...operations({
    prepareRolePackR6,
    buildTypedPseudocodeSkillContractR6,
    prepareAdminGatedMarketplaceInstallR6,
    // Asks no adapter and reads no input; this and the next operation answer with the one refusal
    // that was built when the module loaded.
    buildCadCamPluginPackR6: async () => noMarketplace,
    buildTextToCadEngineeringPackR6: async () => noMarketplace,
    buildOneToOneMeetingNotesTemplateR6: handOn(
      'buildOneToOneMeetingNotesTemplate',
      draft,
      'The 1:1 meeting-notes template definition is not supplied.',
    ),
    buildDailyStandupTemplateR6: handOn(
      'buildDailyStandupTemplate',
      draft,
      'The daily-standup template definition is not supplied.',
    ),
  }),
}
