/*
 * Checks the collected rules as an outside caller meets them: by name, with no clock, zone or
 * random source passed in. Fake time makes the bound values visible, since a result can then be
 * compared with a known moment. Two further tests go over the whole object, one for missing names
 * and one for rules that throw when given nothing. What is remembered between calls is tested by
 * moving the fake clock on.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { R2 } from '#operations/rules/r2'

// Fake time would otherwise leak into the next test when one fails halfway.
afterEach(() => vi.useRealTimers())

test('rules that need a clock get the real one under their published names', () => {
  // Only `Date` is faked, so real timers keep running; the moment is noon in UTC.
  vi.useFakeTimers({ now: Date.parse('2026-06-10T12:00Z'), toFake: ['Date'] })
  // 12:01 in UTC is 15:01 three hours further east: with no zone given, the rule is read in the
  // default zone and not in that of the device.
  expect(R2.nextFire({ time: '15:01' })).toBe(Date.parse('2026-06-10T12:01Z'))
  expect(R2.inQuietHours(null, { start: '11:30', end: '12:30' }, 'UTC')).toBe(true)
  // At noon 11:00 has already passed, so the answer is the next day.
  expect(R2.parseDateExpression('today at 11am', 'UTC')).toBe('2026-06-11 11:00')
  expect(R2.stallArm({ deadline: null })).toBe(Date.now() + 30_000)
  expect(R2.archiveFolded([]).at).toBe(Date.now())
  // The zone of the machine is not fixed here. Far enough east of UTC it is already June 11, so
  // both days are accepted.
  expect(R2.nowLine()).toMatch(/^Today is \w+, June 1[01], 2026 .*\n\[IDENTITY\]/)
  expect(R2.timeLine()).toBe(R2.nowLine().split('\n')[0])
  // The weekday may or may not be followed by a comma, as the block is written for the language of
  // the device.
  expect(R2.jobHeaderBlock()).toMatch(/^\[NOW\] \w+,? 1[01] June 2026 /m)
})

/** Renaming one of these breaks callers that no compiler checks. */
const published = `
  VERSION ONE_SHOT_SYSTEM PROMPT_RULES untrusted createRequest setHoldForCurrent clearStaleHold requestAuthorisesWork
  outcome outcomeAsk errorSummary cleanTranscript speakable REPEAT_MIN ttsChunkSlices truncateMemoryValue
  safeFilename skipWalkPath
  normalizeUrl classifyUrlIntent isBareUrlTurn detectBrowserOpen isLiveDataAsk modeGate detectBrowserLifecycle extractUrls
  browserResult verifyNavigation goalFromBrowserRequest contentAboutTopic isBlankShot elementRank thinViewReason
  keepInteractableFirst truncateWithNotice
  cleanPath collisionName droppedKeys dataEditDroppedKeys findSecretInData pushUndo createUndoStack popUndo UNDO_MAX_DEPTH
  detectFileType looksLikeFile docxError classifyBuildError
  htmlToText quoteSupport validateFinding findingReplyForState fixCitations normalizeQuote
  memoryScore searchMemoryRows interleaveIndex PROMPT_MAX_PER_CATEGORY
  foldName nameScore shortNameExactOnly wholeWordMatch longestAliasFirst difflibCutoffs levelVsAmount parseNumber
  clipboardRestore
  taskId shortTaskIdOk reportFilename stopWriteUp steerBlock progressLine eventHint validateAgentProfile repeatCallDedup
  notifyRecord NOTIFY_TYPES describeActivity providerConfigSnapshot
  AUDIO_FORMAT pcmDurationMs wavInfo acceptLanguage pickTtsVoice micRms
  TTS_PLAYER_STATES createTtsPlayer createDisplayState createMicState micTrouble MIC_TROUBLE
  visionCap recordVisionCap toLiveParts FILE_READERS fileReaderFor validateJsonText pptxSlideText fileUntrustedTag
  createEventLog mapEventType132 reviveEventLog validateEventLog foldConsumedWork watermarkCursor syncSince
  protectFirstRecord speechText speechFlush createStreamFilter ERROR_TABLE errorLine redactText buildDiagnostics
  TEX_COMMANDS TEX_HELP parseTex renderTex channelForChat76 channelInstructions76 channelsList76
  teamFileParse76 teamFileValidate76 teamFileStripSecrets76 teamFileBuild76 teamFileReview76 TEAM_FILE_KEYS76
  TEAM_FILE_FORBIDDEN76 teamFileSecretRe76
  verdictFor verifyBuildInterfaces BUILD_BUDGETS budgetCheck jobUndoRecord projectBriefFingerprint judgeRunResult
  nextFire timeLine nowLine jobHeaderBlock inQuietHours MIN_TIMEOUT_MS _isoDay parseModelJson
  accumulateToolCallFragments classifyError terseError cooldownPolicy probeMessage callTimeoutMs stripMeta budgetTools
  normaliseSchemaTypes normalizeEndpoint trimContext pruneToolResult ruleFromArgs parseHhmm parseDays _tzParts
  describeRule taskBudgetClamps routineRow parseDateExpression describeCapabilities taggedMessageRule
  sessionSummaryText splitSentences sanitiseReminderText PAIRING_LOCKOUT networkSentence versionGate manifestCheck
  assetCheck secretIsDataOnly timingEnabled attributeFailure createSessionState SESSION_STATES quotaPauseMs stallArm
  stallClear reconnectBackoff keepStrong singleDelivery admitExactKeys TOOL_NAME_RE JOB_TOOLS validateToolDef
  createToolRegistry createSkillRegistry toolAllowedForJob EVENT_TYPE_MAP132 validateZone FORMAT_VERSION classifyBlob
  migrateBlob triStateRead createWriteChain fitContext attributeMessage foldPrint archiveFolded foldPrintSync
  applyFold verifyFold liftToolResult materializeJson validateSchema`

test('outside callers find each rule by its name', () => {
  const names = published.trim().split(/\s+/)
  // The names that are not found are compared with an empty list, so a failure prints exactly
  // which ones are gone.
  expect(names.filter((name) => !(name in R2))).toEqual([])
})

/** These say what is missing in an error, or work on a record that has to be there. */
const demanding =
  'parseHhmm ruleFromArgs _tzParts popUndo keepStrong reportFilename teamFileValidate76 teamFileReview76'

test('what is absent is an answer, never a crash', () => {
  // Lists and tables such as `TTS_PLAYER_STATES` cannot be called and are left out.
  const rules = Object.entries(R2).filter(([name, rule]) => typeof rule === 'function' && published.includes(name))
  const crashes = rules.filter(([, rule]) => {
    try {
      // Both values are tried because a default parameter steps in for undefined but not for null.
      // One throw with either of them marks the rule as crashing.
      for (const absent of [undefined, null]) (rule as (...args: unknown[]) => unknown)(absent, absent)
      return false
    } catch {
      return true
    }
  })
  // The list must match in both directions: a rule that starts to throw fails the test, and so
  // does one of the demanding rules that stops throwing. Both sides are sorted, as the order of
  // the object's keys means nothing here.
  expect(crashes.map(([name]) => name).sort()).toEqual(demanding.split(' ').sort())
})

test('the clock and the random source are bound', () => {
  vi.useFakeTimers({ now: 5000 })
  const stack = R2.createUndoStack<string>()
  R2.pushUndo(stack, 'Edit a.txt', 'before')
  expect(R2.popUndo(stack)?.at).toBe(5000)
  // Time stands still, so of the two bound sources only the random one can differ between these
  // calls.
  expect(R2.createRequest('hi').id).not.toBe(R2.createRequest('hi').id)
})

test('what keeps a time or an id reads clock and chance by itself', () => {
  vi.useFakeTimers({ now: 5000 })
  const notice = R2.notifyRecord('fail', 'No room')
  expect(notice).toMatchObject({ type: 'fail', text: 'No room', at: 5000 })
  expect(R2.notifyRecord('fail', 'No room').id).not.toBe(notice.id)
  expect(R2.shortTaskIdOk(R2.taskId())).toBe(true)
  // 5000 ms after the epoch is still 1969 in zones west of UTC and 1970 elsewhere, so only the
  // "19" of the year is fixed.
  expect(R2.reportFilename({ title: 'Sales' })).toMatch(/^19\d\d-\d\d-\d\d-sales-t\w{10}\.md$/)
  expect(R2.createEventLog().append().at).toBe(5000)
  // A log revived from nothing must still be usable and get the same clock.
  expect(R2.reviveEventLog(null).append().at).toBe(5000)
  expect(R2.buildDiagnostics({})).toContain('1970-01-01T00:00:05.000Z')
  expect(R2.providerConfigSnapshot({}).at).toBe(5000)
})

test('pickers and probes remember by the real clock', () => {
  vi.useFakeTimers({ now: 5000 })
  const mic = R2.createMicState()
  // All three moves happen at 5000, so the second "listening" comes 0 ms after the first and is
  // bounce.
  expect([mic.transition('listening'), mic.transition('idle'), mic.transition('listening')]).toEqual([
    true,
    true,
    false,
  ])
  const store = {}
  R2.recordVisionCap(store, 'm', false)
  expect(R2.visionCap(store, 'm')).toBe('no')
  // The two voices are equal in content but separate objects, so `toBe` can tell which one was
  // picked.
  const [first, second] = [1, 2].map(() => ({ lang: 'en', default: false }))
  expect(R2.pickTtsVoice([first!], 'en')).toBe(first)
  // The first voice is not even in this list: it comes from the memory that the calls share.
  expect(R2.pickTtsVoice([second!], 'en')).toBe(first)
  // After a full day both the noted model ability and the remembered voice have lapsed.
  vi.advanceTimersByTime(24 * 60 * 60 * 1000)
  expect(R2.visionCap(store, 'm')).toBeNull()
  expect(R2.pickTtsVoice([second!], 'en')).toBe(second)
})
