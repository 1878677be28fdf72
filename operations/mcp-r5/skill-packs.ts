/*
 * Builds and checks skill packs, puts skills in dependency order, compares digests, and turns
 * install, update, uninstall and reload wishes into adapter requests. Installing and updating take
 * two steps: a prepare function asks for an inspection, and its answer is then given as the plan
 * to the matching commit function, together with an approval receipt. Input is checked here before
 * an adapter is called, and the work on installed skills is left to the adapters. Nothing is
 * remembered between calls, so the caller has to carry the plan from one step to the next.
 */
import { relativePath } from '#operations/kit/files'
import { textFrom } from '#operations/kit/read'
import {
  type Adapters,
  call,
  idOf,
  longestText,
  mostFiles,
  pass,
  type Result,
  refuse,
  skillName,
  text,
} from '#operations/mcp-r5/frame'
import { validateSkillManifestR5, validManifests } from '#operations/mcp-r5/skills'
import { isPlainRecord, isRecord, listOf, recordOf } from '#rules/record'

/**
 * Written by buildSkillPackManifestR5 and compared exactly by validateSkillPackR5, so a changed
 * value makes packs that carry the old one invalid.
 */
const format = 'vexora-skills-pack-v1'

export function buildSkillPackManifestR5(packName: unknown, manifests: unknown): Result {
  const name = skillName(packName)
  const count = listOf(manifests).length
  if (!name || count === 0 || count > mostFiles) {
    return refuse('invalid-pack', 'A pack name and a bounded non-empty skill list are required.')
  }
  const valid = validManifests(listOf(manifests), 'invalid-skill')
  if (!valid.ok) return valid
  // Description, permissions and requiresApproval are left out of the pack; whoever needs them has
  // to go back to the manifests.
  const skills = valid.data.map(({ name, version, entry, files }) => ({ name, version, entry, files }))
  // A set drops repeats: the names a, b, a leave a set of two for three skills, which is refused.
  if (new Set(skills.map(({ name }) => name)).size < skills.length) {
    return refuse('duplicate-skill', 'A pack cannot contain the same skill more than once.')
  }
  return pass('pack-manifest-ready', { name, format, skills })
}

export function validateSkillPackR5(pack: unknown): Result {
  const { skills, name } = recordOf(pack)
  const isPack = isPlainRecord(pack) && pack.format === format && Array.isArray(skills)
  if (!isPack || skills.length === 0 || skills.length > mostFiles) {
    return refuse('invalid-pack', 'The skill pack manifest is invalid.')
  }
  const seen = new Set<string>()
  // Has a side effect: it enters the name in seen, so it must run exactly once for each skill, in
  // list order. A second run would report a skill as a duplicate of itself. For the names a, b, a
  // only index 2 is reported as repeated. The name is entered even if other fields are wrong, so a
  // later namesake still counts as a duplicate.
  const isSound = (skill: unknown): boolean => {
    const { name: told, version, entry: begins, files } = recordOf(skill)
    const name = skillName(told)
    const isNew = name !== '' && !seen.has(name)
    seen.add(name)
    const entry = relativePath(begins)
    // One more than a manifest lists, since its entry may come on top.
    const isListed = Array.isArray(files) && files.length <= mostFiles + 1 && files.every(relativePath)
    // The entry has to be among the files, which also rules out an empty file list.
    return isNew && text(version, 40) !== '' && entry !== '' && isListed && files.includes(entry)
  }
  const indexes = skills.flatMap((skill, index) => (isSound(skill) ? [] : [index]))
  return indexes.length > 0
    ? refuse('invalid-pack', 'The pack contains duplicate skills, missing fields or unsafe paths.', { indexes })
    : pass('valid', { name: skillName(name), skillCount: skills.length })
}

/** Each after all that it needs; those that need nothing of each other by their names. */
export function resolveSkillDependenciesR5(skills: unknown): Result {
  if (!Array.isArray(skills) || skills.length > mostFiles) {
    return refuse('invalid-dependencies', 'A bounded list of skill manifests is required.')
  }
  const valid = validManifests(skills, 'invalid-skill')
  if (!valid.ok) return valid
  const known = new Map<string, unknown[]>()
  const names: string[] = []
  // Dependencies are taken from the raw input because a checked manifest doesn't carry them. The
  // index fits both lists, since validManifests returns one manifest for each input in the same
  // order.
  for (const [index, { name }] of valid.data.entries()) {
    if (known.has(name)) names.push(name)
    else known.set(name, listOf(recordOf(skills[index]).dependencies))
  }
  if (names.length > 0) {
    return refuse('duplicate-skill', 'A dependency set cannot contain duplicate skill names.', { names })
  }
  // The order list serves both as the result and as the mark of what is finished.
  const [missing, cycles, order]: [string[], string[], string[]] = [[], [], []]
  const path = new Set<string>()
  // Walks depth first and adds a skill only after everything it needs: if a needs b, visiting a
  // yields b, a. A name met again while still on the path closes a cycle: with a needing b and b
  // needing a, the second visit to a puts a in cycles. Finished names return at once, so a shared
  // dependency stands in the order once.
  const visit = (name: string): void => {
    if (order.includes(name)) return
    const needed = known.get(name)
    if (path.has(name)) cycles.push(name)
    else if (!needed) missing.push(name)
    else {
      path.add(name)
      for (const one of needed) {
        const next = skillName(one)
        // An entry that is no valid skill name can't be looked up, so its text is reported as
        // missing.
        if (next) visit(next)
        else missing.push(textFrom(one))
      }
      path.delete(name)
      order.push(name)
    }
  }
  // Sorting the starting points makes the result independent of the input order: c, a, b without
  // dependencies become a, b, c.
  for (const name of [...known.keys()].sort()) visit(name)
  return missing.length + cycles.length > 0
    ? refuse('dependency-error', 'Skill dependencies are missing or cyclic.', { missing, cycles })
    : pass('resolved', { order })
}

/**
 * Brings both sides of a comparison to one form: "sha256:AB12" and "ab12" become equal.
 */
const digestOf = (value: unknown): string =>
  text(value, 160)
    .replace(/^sha256:/i, '')
    .toLowerCase()

export async function verifySkillDigestR5(content: unknown, expected: unknown, adapters?: Adapters): Promise<Result> {
  const digest = digestOf(expected)
  // Empty content is accepted, since only its type and length are tested; the digest must be
  // exactly 64 hexadecimal digits once its prefix is gone.
  if (typeof content !== 'string' || content.length > longestText || !/^[\da-f]{64}$/.test(digest)) {
    return refuse('invalid-digest-input', 'Skill content and a SHA-256 digest are required.')
  }
  // With one word masked it would have another digest.
  const answer = await call(adapters, 'digestSkillContent', {}, { fixed: { content, algorithm: 'SHA-256' } })
  if (!answer.ok) return answer
  // The expected digest is known to have 64 digits here, so an empty answer can't match it.
  return digestOf(recordOf(answer.data).digest) === digest
    ? pass('digest-verified', { digest: `sha256:${digest}` })
    : refuse('digest-mismatch', 'The skill content does not match its declared digest.')
}

/**
 * Only the boolean true counts; "true" or 1 is no approval.
 */
const isApproved = (context: unknown): boolean => recordOf(context).userApproved === true

export async function prepareSkillInstallR5(pack: unknown, context: unknown, adapters?: Adapters): Promise<Result> {
  const valid = validateSkillPackR5(pack)
  if (!valid.ok) return valid
  const targetRef = idOf(recordOf(context).targetRef)
  if (!isApproved(context) || !targetRef) {
    const reason = 'Installing this skill pack needs your approval and a named destination.'
    return refuse('approval-required', reason, { prepared: false })
  }
  // The whole pack is passed on, but execute is false: this step asks for an inspection.
  // commitSkillInstallR5 later looks for installPlanId in the data of the plan it is given.
  const request = { pack, targetRef, inspectConflicts: true, verifyTrust: true, execute: false }
  return call(adapters, 'inspectSkillInstallTarget', request)
}

/** What was prepared is done only as it was planned, with the user's receipt. */
async function commit(
  plan: unknown,
  approvalReceipt: unknown,
  adapters: unknown,
  [adapter, planId, about]: readonly [string, string, object],
  reason: string,
): Promise<Result> {
  // planId is the name of a field, not an id: the same name is read from the plan's data and
  // written to the request. Nothing else of the plan is passed on.
  const id = idOf(recordOf(recordOf(plan).data)[planId])
  if (recordOf(plan).ok !== true || !id || !approvalReceipt) return refuse('approval-required', reason)
  // executeSkillCode comes after the spread, so nothing in about can switch it on.
  return call(adapters, adapter, { [planId]: id, approvalReceipt, ...about, executeSkillCode: false })
}

export function commitSkillInstallR5(plan: unknown, receipt: unknown, adapters?: Adapters): Promise<Result> {
  // Without as const the array would widen to a list of mixed values and no longer fit the tuple
  // that commit takes.
  const step = ['commitSkillInstall', 'installPlanId', { requireDigestRecheck: true }] as const
  return commit(plan, receipt, adapters, step, 'A verified install plan and approval receipt are required.')
}

export function commitSkillUpdateR5(plan: unknown, receipt: unknown, adapters?: Adapters): Promise<Result> {
  // These demands go to the adapter, which has to see to it that a failed update leaves the
  // previous skill in place.
  const step = ['commitSkillUpdate', 'updatePlanId', { atomic: true, preservePreviousOnFailure: true }] as const
  return commit(plan, receipt, adapters, step, 'A verified update plan and approval receipt are required.')
}

export async function prepareSkillUpdateR5(
  skill: unknown,
  installed: unknown,
  next: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const name = skillName(skill)
  const record = recordOf(installed)
  const currentDigest = text(record.digest, 160)
  const valid = validateSkillManifestR5(next)
  // The requested name, the installed record and the next manifest must agree exactly, so an
  // update can't turn one skill into another. The digest is required; the current version is
  // passed on without such a test.
  if (!name || record.name !== name || !currentDigest || !valid.ok || valid.data.name !== name) {
    const reason = 'The current record and next manifest must identify the same verified skill.'
    return refuse('invalid-update', reason)
  }
  const currentVersion = text(record.version, 40)
  const request = { name, currentVersion, currentDigest, nextManifest: valid.data, execute: false }
  return call(adapters, 'inspectSkillUpdate', request)
}

export async function prepareSkillUninstallR5(
  skill: unknown,
  installed: unknown,
  context: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const name = skillName(skill)
  const targetRef = idOf(recordOf(context).targetRef)
  // Identity is settled before approval, so a record of another skill gives invalid-uninstall even
  // when the user has agreed.
  if (!name || !isRecord(installed) || installed.name !== name || !targetRef) {
    return refuse('invalid-uninstall', 'A matching installed record and destination are required.')
  }
  if (!isApproved(context)) {
    return refuse('approval-required', 'Removing this skill needs your approval.', { prepared: false })
  }
  const expectedDigest = text(installed.digest, 160)
  const request = { name, targetRef, expectedDigest, preserveUserData: true, execute: false }
  return call(adapters, 'prepareSkillUninstall', request)
}

export async function prepareSkillHotReloadR5(
  skill: unknown,
  digest: unknown,
  approvalReceipt: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const name = skillName(skill)
  const expectedDigest = text(digest, 160)
  if (!name || !expectedDigest) return refuse('invalid-reload', 'A skill name and verified digest are required.')
  // Only the presence of a receipt is tested here; verifyApproval below hands the real check to
  // the adapter.
  if (!approvalReceipt) {
    return refuse('approval-required', 'Reloading this skill needs your approval.', { reloaded: false })
  }
  const demands = { requireDigestMatch: true, verifyApproval: true, executeSourceDuringDiscovery: false }
  return call(adapters, 'reloadInstalledSkill', { name, expectedDigest, approvalReceipt, ...demands })
}
