/*
 * Builds the R8 operations around scans, sandbox egress, starter templates and downloads. Many
 * only pass cleaned input to the adapter of their name; the rest gather a proof first and go on
 * only when it holds. A trace or a set of findings comes from R7, a block follows an audit and an
 * approval, and a download is judged by its hash. Proofs from adapters are read through isYes,
 * which takes nothing but true for a yes. What is lacking or fails ends in an answer with a status
 * and a reason.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { answer, cloned, invalid, missing, type Operation, operations, plainOf, takesOf } from '#operations/build/frame'
import { buildR7 } from '#operations/build/r7'
import { adapterOf, ask } from '#operations/kit/adapters'
import { Refused } from '#operations/kit/copy'
import { textFrom } from '#operations/kit/read'
import { isPlainRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'

/**
 * Only data is handed on from an adapter's answer that is ok. Other fields beside it are dropped,
 * and without data the result is null.
 */
export const take = takesOf(({ data }) => data)

export const plain = plainOf(take)

/**
 * ok is always among the fields tested, so isYes(loaded, 'verified') needs both ok and verified.
 * The number 1 and the text 'true' do not count, and neither does a missing field.
 */
const isYes = (given: unknown, ...fields: string[]): boolean =>
  ['ok', ...fields].every((field) => recordOf(given)[field] === true)

const short = (value: unknown, most = 180): string => cut(textFrom(value), most)

const buildFindingTraceViewR8: Operation = async (given, adapters) => {
  // Asked first, so that no R7 trace is built when there is nobody to show it.
  if (!adapterOf(adapters, 'buildFindingTraceViewR8')) return missing('finding trace view adapter')
  const input = cloned(given ?? {})
  if (input instanceof Refused) return invalid(input.message)
  const lane = short(recordOf(input).lane, 24).toLowerCase()
  // Only 'apk', in any case, chooses the APK trace. Every other lane, an empty one included, gets
  // the general one.
  const trace = lane === 'apk' ? buildR7.buildApkTaintFindingTraceOutputR7 : buildR7.buildTaintIssueTraceReportR7
  // The R7 operation finds its adapters under r7Adapters and not among those of R8, so a caller
  // has to supply both sets.
  const traced = await trace(input, recordOf(recordOf(adapters).r7Adapters))
  if (!traced.ok) return traced
  const about = { requires: 'R7-trace-builder', viewOnly: true }
  // The view gets the lane and the finished trace, not the caller's input. The trace travels as a
  // finding, so the limits on input do not shorten or refuse it.
  return take('buildFindingTraceViewR8', { lane }, adapters, about, { finding: traced.data })
}

/** Only a scan of complete findings that somebody vouches for can pass; all else keeps the build from going online. */
const runBuildSecurityScanBeforePublishR8: Operation = async (given, adapters) => {
  const load = adapterOf(adapters, 'loadVerifiedR7GateFindingsR8')
  if (!load) return missing('verified R7 gate finding loader')
  const { jobId, files, changedFiles } = recordOf(given)
  const asked = { jobId: short(jobId), requiredSource: 'R7', requireCompleteLanes: true }
  return ask(
    load,
    [asked],
    (loaded) => {
      const { source, findings } = recordOf(loaded)
      // Findings that are not a list are refused as well, since an absent list must not look like
      // a scan that found nothing. An empty list does pass.
      if (!isYes(loaded, 'verified') || source !== 'R7' || !Array.isArray(findings)) {
        const reason = 'The R7 findings were not returned as a complete, verified R7 result.'
        return missing('verified R7 lane findings', reason)
      }
      // The request is put together from three known fields. Findings that a caller sends along
      // are left out, and r7Findings below holds only what the loader returned.
      const scan = { jobId: asked.jobId, files, changedFiles, beforePublish: true }
      const about = { requires: 'verified-R7-findings', publishBlockedUntilPass: true }
      const known = { r7Findings: findings, r7EvidenceVerified: true }
      // ok now depends on the scan adapter: if it says false, the answer is a refusal even though
      // the findings were verified.
      return take('runBuildSecurityScanBeforePublishR8', scan, adapters, about, known)
    },
    () => {
      const reason = 'The pre-publish security scan did not complete; publishing remains blocked.'
      return answer(false, 'scan-unavailable', null, reason)
    },
  )
}

/** Looks first, whatever is asked for, and blocks only after a second yes that was checked. */
const evaluateSandboxEgressAllowlistR8: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // An empty or missing mode means audit, the one that changes nothing. An unknown mode is refused
  // before any adapter is called.
  const mode = short(input.mode || 'audit', 16).toLowerCase()
  if (mode !== 'audit' && mode !== 'block') return invalid('Choose audit or block mode.')
  const audit = adapterOf(adapters, 'auditSandboxEgressR8')
  if (!audit) return missing('sandbox egress audit adapter')
  const place = { sandboxId: short(input.sandboxId), jobId: short(input.jobId) }
  const { allowlist, approval } = input
  try {
    // The mode is fixed to audit here, also when block was asked for; the caller's own mode is
    // used only after the receipt is in hand.
    const seen = await audit({ ...place, mode: 'audit', allowlist, observeOnly: true })
    const receipt = recordOf(seen).auditId
    if (!isYes(seen, 'complete', 'workspaceBound') || !textFrom(receipt)) {
      const reason = 'The audit did not produce a complete, workspace-bound receipt; blocking mode is not enabled.'
      return missing('complete workspace-bound egress audit', reason)
    }
    // The shortened id is for answers only. The verifier and the enforcer get the receipt as the
    // audit gave it, as a cut one might no longer match.
    const auditId = short(receipt)
    if (mode === 'audit') return answer(true, 'audit-complete', { auditId, blocked: false, mode })
    // For the ways out after the audit in which no block was confirmed: they keep the audit's id,
    // so that the caller can still refer to it.
    const open = (status: string, reason: string) => answer(false, status, { auditId, blocked: false }, reason)
    if (recordOf(approval).confirmedByUser !== true) {
      return open('approval-required', 'Blocking requires a separate, explicit user approval.')
    }
    // Looked up this late so that an audit works without them, and so that a missing confirmation
    // is reported before a missing adapter.
    const verify = adapterOf(adapters, 'verifyEgressBlockApprovalR8')
    const enforce = adapterOf(adapters, 'enforceSandboxEgressAllowlistR8')
    if (!verify || !enforce) return missing('verified egress approval and sandbox enforcement adapters')
    // The approval is checked together with this audit and this sandbox, so that the verifier can
    // tell whether it was given for them.
    const decision = await verify({ approval, auditId: receipt, sandboxId: place.sandboxId })
    if (!isYes(decision, 'approved', 'receiptVerified')) {
      return open('approval-required', 'A verified approval receipt is required before enforcement.')
    }
    const approvalReceiptId = short(recordOf(decision).receiptId)
    const enforced = await enforce({ ...place, auditId: receipt, allowlist, approvalReceiptId })
    // blocked is true only when the enforcer says so itself with enforced; ok alone is not enough.
    return isYes(enforced, 'enforced')
      ? answer(true, 'enforced', { auditId, blocked: true, mode })
      : open('enforcement-unconfirmed', 'The sandbox did not confirm allowlist enforcement.')
  } catch {
    // A throw from the audit, the verifier or the enforcer ends here. The awaits must stay inside
    // the try, or a rejected promise would reach the caller instead of this answer.
    const reason = 'The egress policy could not be verified; no blocking change was treated as complete.'
    return answer(false, 'egress-policy-failed', null, reason)
  }
}

/**
 * The reason below spells the number out, so the two have to change together.
 */
const mostFiles = 24

const prepareBuilderStarterTemplateR8: Operation = async (given, adapters) => {
  const { job, templateId } = recordOf(given)
  const { manifest, files, jobId20, jobId, undo20, undoRecord, undoReceipt } = recordOf(job)
  // files may be absent, but null is refused, as it is neither undefined nor a plain object.
  if (!isPlainRecord(job) || !Array.isArray(manifest) || (files !== undefined && !isPlainRecord(files))) {
    return invalid('An existing build job with a manifest and file map is required.')
  }
  // Exactly 24 entries pass and 25 do not. This comes before the undo check, so a job that fails
  // both hears of the limit.
  if (manifest.length > mostFiles) {
    const reason = 'The existing build budget allows no more than 24 files at plan time.'
    return answer(false, 'manifest-limit', null, reason)
  }
  // A job without files has nothing to undo yet.
  if (!(undo20 || undoRecord || undoReceipt) && Object.keys(recordOf(files)).length > 0) {
    // Any one of the three undo fields is enough, whatever it holds, as long as it is not empty or
    // false. With files { a: 'x' } and none of them, the starter stops here.
    const reason = 'A starter must not modify the job until its undo record exists.'
    return missing('pre-write undo record', reason)
  }
  if (!adapterOf(adapters, 'prepareBuilderStarterTemplateR8')) return missing('builder starter template store')
  // The limits and flags at the end are instructions for the adapter; apart from the size of the
  // manifest, which was checked above, nothing here enforces them. jobId20 goes before jobId when
  // a job has both.
  const request = {
    templateId: short(templateId, 120),
    jobId: short(jobId20 || jobId),
    existingManifest: manifest,
    existingFiles: files,
    maxManifestFiles: mostFiles,
    maxRepairRounds: 1,
    requireUndoBeforeWrite: true,
    doNotWriteUntilApproved: true,
  }
  const about = { sourceTake: 'OM59/BL1', preserveExistingBuildJobModel: true }
  return take('prepareBuilderStarterTemplateR8', request, adapters, about)
}

/** Trusts what was downloaded only by its bytes; a path or an address proves nothing. */
const verifyDownloadedReleaseArtifactSha256R8: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // bytesToHex writes lower case, so without this a correct digest in upper case would be reported
  // as a mismatch.
  const expectedSha256 = textFrom(input.expectedSha256).toLowerCase()
  if (!/^[\da-f]{64}$/.test(expectedSha256)) return invalid('A 64-character SHA-256 digest is required.')
  const read = adapterOf(adapters, 'readDownloadedReleaseArtifactR8')
  if (!read) return missing('verified release download adapter')
  const downloadReceipt = cloned(input.downloadReceipt ?? {})
  const unread = answer(false, 'download-read-failed', null, 'The downloaded artifact bytes could not be read.')
  // A receipt that can't be copied gets the same answer as a failed read, and the adapter is not
  // called.
  if (downloadReceipt instanceof Refused) return unread
  return ask(
    read,
    [{ artifactId: short(input.artifactId), downloadReceipt }],
    (downloaded) => {
      if (!isYes(downloaded, 'verifiedDownload')) return missing('verified downloaded artifact bytes')
      const bytes = bytesOf(recordOf(downloaded).bytes)
      if (!bytes) return invalid('The download adapter must return artifact bytes, not a path or a URL.')
      // The digest is worked out here from the bytes, so a digest that the adapter might claim
      // plays no part.
      const actualSha256 = bytesToHex(sha256(bytes))
      const verified = actualSha256 === expectedSha256
      const reason = 'The downloaded artifact does not match the supplied SHA-256 digest.'
      // Goes back on a mismatch too, so that the caller can compare both digests.
      const data = { expectedSha256, actualSha256, verified }
      return verified ? answer(true, 'verified', data) : answer(false, 'hash-mismatch', data, reason)
    },
    () => unread,
  )
}

function bytesOf(value: unknown): Uint8Array | null {
  // A view may cover just a part of its buffer, so offset and length must come along. For the last
  // three bytes of [0, 97, 98, 99] the offset is 1; without it the 0 would be hashed too.
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  // Uint8Array.from would wrap 256 round to 0 and hash bytes that nobody sent, so anything outside
  // 0 to 255 makes the whole list invalid. An empty list is valid and is hashed as an empty
  // download.
  const isByte = (item: unknown) => Number.isInteger(item) && (item as number) >= 0 && (item as number) <= 255
  return Array.isArray(value) && value.every(isByte) ? Uint8Array.from(value) : null
}

/** Whatever is loaded late could break what needs it at once, so only a complete audit lets it. */
function applyConservativeLazyLoadSafetyDefaultR8(input?: unknown) {
  const { audit } = recordOf(input)
  // unsafe has to be false itself: a missing field or the text 'false' leaves lazy loading off.
  const isSafe = isPlainRecord(audit) && isYes(audit, 'verified', 'complete') && audit.unsafe === false
  const data = { safeToLazyLoad: isSafe, defaultApplied: !isSafe, auditVerified: isSafe }
  const reason = 'The audit is missing, incomplete or does not prove safety; lazy loading remains disabled.'
  // ok is true either way, since falling back to the default is no failure. Callers must look at
  // the status or at safeToLazyLoad.
  return answer(true, isSafe ? 'verified-safe' : 'conservative-unsafe', data, isSafe ? '' : reason)
}

/**
 * The lazy-load check stands outside operations because it answers at once, not with a promise,
 * and so does not fit the type Operation.
 */
export const scans = {
  ...plain('gate', [
    'buildSampleVulnerableAppWalkthroughR8',
    'persistGateFindingsAcrossRunsR8',
    'buildNewIssueOnlyFindingViewR8',
    'buildFindingFiltersAsDataR8',
    'buildGateIssueExplorerR8',
    'prepareGateCliExploreModeR8',
    'enablePartialTaintFlowSupportR8',
    'buildSecurityFindingEvidenceR8',
    'validateSecurityFixByRescanR8',
    'scanChangedFilesOnlyR8',
    'checkDependencyExploitabilityR8',
    'exportSecurityFindingsR8',
    'generateProjectSecurityMdR8',
    'auditHeavyModuleLazyLoadingR8',
    'runGateSecurityLinterModeR8',
  ]),
  ...plain('codemods', [
    'previewBulkCodemodEditsR8',
    'preserveStyleInCodemodTransformsR8',
    'registerReusableCodemodTransformR8',
    'applyCodemodIgnorePatternsR8',
    'summariseCodemodChangesPerFileR8',
    'setCodemodFailOnErrorR8',
    'selectCodemodParserPerFileR8',
    'buildCodemodDryRunStatisticsR8',
    'enableCodemodDebuggerSupportR8',
    'sortGeneratedPythonSafelyR8',
    'detectPythonBlocksBeforeReorderingR8',
  ]),
  ...plain('mocks', [
    'buildStrictServiceMocksR8',
    'buildMockConstructorAndCallableHelpersR8',
    'formatGuidingMockFailureMessagesR8',
    'validateMocksAsBreakingChangeGuardR8',
  ]),
  ...operations({
    buildFindingTraceViewR8,
    runBuildSecurityScanBeforePublishR8,
    evaluateSandboxEgressAllowlistR8,
    prepareBuilderStarterTemplateR8,
    verifyDownloadedReleaseArtifactSha256R8,
  }),
  applyConservativeLazyLoadSafetyDefaultR8,
}
