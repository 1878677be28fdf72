/*
 * Exercises the voice operations through VoiceCoreR11, with scripted adapters that give set
 * answers and record every call as a name and a payload. The tests compare the answer and often
 * the recorded calls too, so a refusal is also shown to come before an adapter was asked. The date
 * is fixed for each test, while the sound, the approvals and the valid inputs at the top of a
 * group are shared constants that cases spread and change. One test also relies on an entry in
 * localStorage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Adapters } from '#operations/kit/adapters'
import { scripted } from '#operations/kit/double.fixture'
import { id, number } from '#operations/voice/frame'
import { VoiceCoreR11 } from '#operations/voice/library'
import { __vexoraVoice43 } from '#voice/published'

const now = 1_800_000_000_000
beforeEach(() => {
  // Only Date is replaced. Real timers keep running, so an operation that waits on one isn't
  // stuck.
  vi.useFakeTimers({ now, toFake: ['Date'] })
})
afterEach(() => {
  // Gives the real clock back, so that the fixed date doesn't last beyond the test.
  vi.useRealTimers()
})

/**
 * One shared object, so that toBe can tell whether the very same Blob arrived.
 */
const sound = new Blob(['sound'])

// A plain value is wrapped as completed, while an object with its own status keeps it. On the way
// back the token disappears, the Blob becomes a marker and the password is blacked out without the
// words around it. A thrown error turns into a FAILED answer and doesn't reject.
test.each([
  ['plain', { ok: true, status: 'completed', data: { value: 'plain' } }],
  [
    { ok: false, status: 'busy', clientToken: 'x', heard: [sound], note: 'password = 1234, as said' },
    { ok: false, status: 'busy', heard: ['[media omitted]'], note: 'password = [redacted], as said' },
  ],
  [new Error('x'), { ok: false, status: 'FAILED' }],
])('an adapter that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ understandNonSpeechAudio: answer })
  const heard = await VoiceCoreR11.understandNonSpeechAudioR11({ audioBlob: sound }, adapters)
  expect(heard).toMatchObject(expected)
  expect(heard).not.toHaveProperty('clientToken')
  // The cleaning concerns the answer; the adapter still has to receive the real recording.
  expect((calls[0]![1] as { audioBlob: Blob }).audioBlob).toBe(sound)
})

test('ids are read whole, and nothing is no number', () => {
  // Blanks around an ID are trimmed, but one inside it, a dash in front or a 161st character
  // empties it; it is not cut to fit. Since map also passes the index, a second parameter on id
  // would receive it here.
  expect([' a.b:1 ', 'a b', '-a', '', 'a'.repeat(161)].map(id)).toEqual(['a.b:1', '', '', '', ''])
  // Plain conversion with Number would turn null and '' into 0, and true and [1] into 1. They have
  // to stay null, or an absent measure would pass for a real one. 1.5 is out of range and isn't
  // lowered to 1.
  expect([' 0.5 ', 0, null, '', true, [1], 1.5].map((value) => number(value, 0, 1))).toEqual([
    ...[0.5, 0, null, null, null, null, null],
  ])
})

const start = { userInitiated: true, microphonePermission: true }
/**
 * A lease that expires exactly now counts as expired, so the valid ones last a minute longer.
 */
const later = now + 60_000

// The last column counts adapter calls: 0 when the user didn't start it, 1 when the token was
// refused or expired, 2 when a connection was tried. An empty clientToken gives way to token. A
// connection that says ok but brings the ID 'a b' fails, because that can't be read as an ID.
test.each([
  [{}, {}, {}, 'INVALID', 0],
  [start, { ok: false }, {}, 'MISSING', 1],
  [start, { clientToken: 't1', expiresAt: now }, {}, 'MISSING', 1],
  [start, { clientToken: '', token: 't1', expiresAt: later }, { ok: true, sessionId: 'a b' }, 'FAILED', 2],
  [start, { token: 't1', expiresAt: later }, new Error('x'), 'FAILED', 2],
  [start, { token: 't1', expiresAt: later }, { ok: true, sessionId: 's1' }, 'conversation-started', 2],
])('a call is live only when it was confirmed: %#', async (input, lease, connection, status, asked) => {
  const { adapters, calls } = scripted({ mintEphemeralToken: lease, connectWebRtc: connection })
  const sessionConfig = { apiKey: 'x', max_output_tokens: 9, voice: 'a' }
  const answer = await VoiceCoreR11.startRealtimeVoiceConversationR11({ ...input, sessionConfig }, adapters)
  expect([answer.status, calls.length]).toEqual([status, asked])
  // Whatever the outcome, the token must not reach the caller.
  expect(JSON.stringify(answer)).not.toContain('t1')
  if (asked === 2) {
    // The apiKey is dropped from the configuration, but max_output_tokens stays, although its name
    // contains "token" as well.
    const config = { max_output_tokens: 9, voice: 'a' }
    expect(calls[1]![1]).toEqual({ clientToken: 't1', expiresAt: later, sessionConfig: config })
  }
})

/**
 * Valid on its own; the cases below break either the approval or the calls.
 */
const ask = { approvalConfirmed: true, allowedToolNames: ['find'] }

// The last column counts how often the policy was asked. With one tool too many, the first call is
// judged and the second, which isn't on the list, ends the round, so the third is never looked at.
// Arguments with a hidden field or too much nesting are denied before the policy is asked.
test.each([
  ['without a yes', { ...ask, approvalConfirmed: 'true' }, [{ name: 'find' }], 'APPROVAL_REQUIRED', 0],
  ['one tool too many', ask, [{ name: 'find' }, { name: 'send' }, { name: 'find' }], 'DENIED', 1],
  ['what the policy can’t see', ask, [{ name: 'find', arguments: { note: 'x', authToken: 'y' } }], 'DENIED', 0],
  ['what lies too deep for it', ask, [{ name: 'find', arguments: { a: [[[[[[['x']]]]]]] } }], 'DENIED', 0],
])('no tool of a call runs: %s', async (_, input, calls, status, judged) => {
  // Both adapters would agree and succeed, so a denial has to come from the operation itself.
  const { adapters, calls: asked } = scripted({
    checkVoiceToolPolicy: { ok: true, allowed: true },
    executeVoiceTool: 1,
  })
  const answer = await VoiceCoreR11.dispatchVoiceCallToolsR11({ ...input, calls }, adapters)
  expect(answer).toMatchObject({ ok: false, status, executed: false })
  // Comparing the whole list of names also proves that executeVoiceTool was not called.
  expect(asked.map(([name]) => name)).toEqual(Array(judged).fill('checkVoiceToolPolicy'))
})

test('tools run in turn after all were judged, with what was judged', async () => {
  // The first tool throws and the second succeeds, to show that a failure is noted in its own
  // result and doesn't stop the next tool.
  const execute = (call: { index: number }) => {
    if (call.index === 0) throw new Error('x')
    return 'done'
  }
  const { adapters, calls } = scripted({ checkVoiceToolPolicy: { ok: true, allowed: true }, executeVoiceTool: execute })
  const words = 'x'.repeat(9000)
  // A hundred extra keys stand in front of name and arguments, and the words run to 9000
  // characters. A limit on keys or length along the way would lose or shorten the arguments.
  const many = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`f${index}`, 1]))
  const asked = [{ ...many, name: 'find', arguments: { words } }, { name: 'find' }]
  const answer = await VoiceCoreR11.dispatchVoiceCallToolsR11({ ...ask, calls: asked }, adapters)
  expect(answer).toMatchObject({ ok: false, results: [{ ok: false }, { ok: true, value: 'done' }] })
  expect(calls[0]![1]).toMatchObject({ toolCall: { arguments: { words } } })
  // Calls 0 and 1 are the two judgements, so call 2 is the first execution. It must carry the same
  // words that the policy saw.
  expect(calls[2]![1]).toMatchObject({ arguments: { words } })
})

/**
 * Serves as the limits and, in the first case, as the use too: a call that has exactly reached its
 * limits may continue.
 */
const limits = { durationSeconds: 60, starts: 1, delegations: 1, toolCalls: 5 }

// Two starts against a limit of one leave 0 remaining, not -1. A count of null isn't taken for
// zero; the answer names the measure that is missing.
test.each([
  [limits, { ok: true, mayContinue: true }],
  [
    { ...limits, starts: 2 },
    { ok: false, mayContinue: false, data: { starts: { remaining: 0 } } },
  ],
  [
    { ...limits, toolCalls: null },
    { status: 'MISSING', required: 'Worker policy limits and measured toolCalls' },
  ],
])('a call with the use %j', (usage, expected) => {
  expect(VoiceCoreR11.checkRealtimeVoiceSessionBudgetR11({ usage, limits })).toMatchObject(expected)
})

test('words and segments are what was heard, all of them', () => {
  // The same word 150 times, so that neither a cap on the list nor a removal of repeats would go
  // unnoticed.
  const words = Array.from({ length: 150 }, (_, index) => ({ text: 'so', start: index, end: index + 1 }))
  // Four entries that must drop out: no object, an end before its start, blank text, and times of
  // null, which must not be read as 0.
  const odd = [
    null,
    { text: 'a', start: 2, end: 1 },
    { text: ' ', start: 1, end: 2 },
    { text: 'b', start: null, end: null },
  ]
  const transcript = (input: object) =>
    VoiceCoreR11.buildWordTimestampTranscriptR11({ words: [...odd, ...words], ...input })
  // The words are the same in both calls; the flag alone decides.
  expect(transcript({}).status).toBe('MISSING')
  expect(transcript({ legCapabilityVerified: true }).data?.words).toHaveLength(150)
})

test('subtitles hold every word that was timed', () => {
  const srt = (...segments: object[]) => VoiceCoreR11.exportTranscriptAsSrtR11({ segments }).data?.srt
  expect(srt({ start: 0, end: 1.5, text: 'Hi.' })).toBe('1\n00:00:00,000 --> 00:00:01,500\nHi.\n')
  // 3725.25 seconds are 1 hour, 2 minutes and 5.25 seconds. 360,000 seconds are 100 hours, so the
  // hours need a third digit.
  const far = { start: 3725.25, end: 360_000, text: 'The password: 1234' }
  // The first two segments have no valid times and use up no number, so the third is numbered 1. A
  // start of 59.9995 rounds up to a full minute and has to carry over to 00:01:00,000, not show 60
  // seconds or 1000 milliseconds.
  expect(
    srt({ start: 2, end: 1, text: 'a' }, { start: null, end: null, text: 'b' }, far, {
      start: 59.9995,
      end: 61,
      text: 'c',
    }),
  ).toBe('1\n01:02:05,250 --> 100:00:00,000\nThe password: [redacted]\n\n2\n00:01:00,000 --> 00:01:01,000\nc\n')
  // The redaction must stay inside one segment. Run over the joined file, it could take the number
  // of the next subtitle for the password.
  expect(srt({ start: 0, end: 1, text: 'The password:' }, { start: 1, end: 2, text: 'Gone.' })).toMatch(/:\n\n2\n00/)
  // 400 segments of 40 characters make 16,000 characters of speech. The last one is checked, from
  // second 399 to 400, because a cut would show there first.
  const long = Array.from({ length: 400 }, (_, index) => ({ start: index, end: index + 1, text: 'x'.repeat(40) }))
  expect(srt(...long)).toMatch(/\n400\n00:06:39,000 --> 00:06:40,000\nx{40}\n$/)
})

// The times are pairs of start and end. Segments that touch at 2 are fine, and one that starts at
// -1 doesn't spoil the others. An overlap, 1.5 before 2, or a wrong order is refused, not sorted.
test.each([
  [[0, 2, 2, 5], 'vad-chunk-boundaries'],
  [[0, 2, -1, 3, 2, 5], 'vad-chunk-boundaries'],
  [[0, 2, 1.5, 3], 'INVALID'],
  [[3, 4, 0, 1], 'INVALID'],
])('speech at %j', (times, status) => {
  // Takes the even positions as starts and the next entry as the end; odd positions add nothing.
  const vadSegments = times.flatMap((start, index) => (index % 2 === 0 ? [{ start, end: times[index + 1] }] : []))
  expect(VoiceCoreR11.buildVadAwareChunkBoundariesR11({ vadSegments }).status).toBe(status)
})

test('a transcript is cleaned without a changed word', () => {
  // A full-width letter, a tab, double blanks, a Windows line end, a no-break space and an empty
  // line. The empty line must survive.
  const text = 'Ａ\tb  c \r\n  d\u00A0e\n\nf'
  expect(VoiceCoreR11.cleanUpTranscriptR11({ text }).data?.text).toBe('A b c\nd e\n\nf')
  const previousText = `${'a'.repeat(2000)}the end`
  // 2000 letters and the 7 characters of "the end" make 2007. Keeping the last 2000 leaves 1993
  // letters before it.
  expect(VoiceCoreR11.buildTranscriptConditioningR11({ previousText }).data?.previousText).toMatch(/^a{1993}the end$/)
})

test('no credential stands in a transcript, whatever its scheme is called', () => {
  // With Basic and Bearer alike, the scheme and the value go together, while the comma and the
  // words after it stay.
  const text = 'authorization: Basic a2ltOnB3, then Authorization: Bearer abcdefgh'
  const cleaned = VoiceCoreR11.cleanUpTranscriptR11({ text }).data?.text
  expect(cleaned).toBe('authorization: [redacted], then Authorization: [redacted]')
})

test('the line that speaks calls what the page has', () => {
  const input = { text: 'Say "hi", password: 1234', voiceId: 'ara', language: 'en' }
  const code = VoiceCoreR11.buildTtsCallCodeSnippetR11(input).data?.code
  // Collects the method names from the snippet, to compare them with the object that the page
  // really publishes. Renaming a method there without changing the snippet fails here.
  const called = Array.from(code!.matchAll(/__vexoraVoice43\.(\w+)\(/g), ([, name]) => name)
  expect(Object.keys(__vexoraVoice43)).toEqual(expect.arrayContaining(called))
  expect(code).toMatch(/speak\("Say \\"hi\\", password: \[redacted\]"\);$/)
})

test('a dictation that its user takes back is looked up as it was heard', async () => {
  // The second chunk repeats "at the old" from the end of the first. The joined text must hold
  // these words once.
  const chunks = [
    { text: 'Meet on Monday at the old', index: 0 },
    { text: 'at the old mill', index: 1, overlapText: 'Meet on Monday at the old' },
  ]
  // The operation finds the dictation by its ID in this entry, so it has to be written before the
  // first call.
  localStorage.setItem('vexora_dictation105_v1', JSON.stringify([{ id: 'd1', chunks, totalSecs: 60, at: 1 }]))
  const { adapters, calls } = scripted({ reviseDictationDraft: { ok: true } })
  const revise = (sessionId: string) =>
    VoiceCoreR11.reviseDictationAfterChangeOfMindR11({ sessionId, correction: 'no, Tuesday' }, adapters)
  expect((await revise('d2')).status).toBe('MISSING')
  await revise('d1')
  // Compares the whole list, which also shows that the unknown session 'd2' led to no call.
  expect(calls).toEqual([
    [
      'reviseDictationDraft',
      {
        sessionId: 'd1',
        existingText: 'Meet on Monday at the old mill',
        correction: 'no, Tuesday',
        preserveUnchangedWords: true,
      },
    ],
  ])
})

test('a reply is spoken as it was checked, or not at all', async () => {
  // 800 times 10 characters: the 8000 have to come back unshortened, with the blank at the end.
  const text = `${'So it is. '.repeat(800)}`
  const say = (verdict: unknown) => {
    const guardrailAdapters = { checks: scripted({ tone: verdict }).adapters }
    return VoiceCoreR11.guardVoiceReplyBeforeSpeechR11({ text, checkNames: ['tone'] }, { guardrailAdapters })
  }
  expect(await say({ ok: true, allow: true })).toMatchObject({
    status: 'guarded-for-speech',
    data: { text, speak: true },
  })
  // A check that objects and a check that breaks lead to the same result: nothing is spoken.
  expect(await say({ ok: false, status: 'rude' })).toMatchObject({ ok: false, speak: false })
  expect(await say(new Error('x'))).toMatchObject({ ok: false, speak: false })
})

/**
 * Shared by the handoffs and the leave-work sequence below.
 */
const approval = { confirmedByUser: true }

test('a chain of handoffs stops at the first that isn’t confirmed', async () => {
  const handoffs = [
    { from: 'a', to: 'b' },
    { from: 'b', to: 'c' },
    { from: 'c', to: 'd' },
  ]
  // Builds new adapters for every run, so the count of calls starts at zero again.
  const run = async (isConfirmed: (index: number) => boolean) => {
    const { adapters, calls } = scripted({
      handoffVoiceAgent: (_: object, { index }: { index: number }) => ({ ok: isConfirmed(index) }),
    })
    return [await VoiceCoreR11.prepareSequentialVoiceAgentHandoffsR11({ handoffs, approval }, adapters), calls.length]
  }
  expect(await run(() => true)).toMatchObject([{ ok: true, data: { order: ['a>b', 'b>c', 'c>d'] } }, 3])
  // Only index 0 is confirmed: the second handoff is asked and fails, and the third is never
  // asked, which makes two calls.
  expect(await run((index) => index < 1)).toMatchObject([{ status: 'FAILED' }, 2])
})

// The first two columns are the answers of the calendar and of the out-of-office notice. Once the
// calendar was blocked, the answer has to say that something was done, even if the next step fails
// or throws. In the last case the calendar adapter is absent: the call is ended, but no external
// action took place.
test.each([
  [{ ok: true }, { ok: true }, { ok: true, status: 'sequence-finished', externalActionsExecuted: true }],
  [{ ok: true }, { ok: false }, { ok: false, status: 'sequence-finished', externalActionsExecuted: true }],
  [
    { ok: true },
    new Error('x'),
    { status: 'FAILED', externalActionsExecuted: true, results: [{ ok: true }, { ok: false }] },
  ],
  [undefined, { ok: true }, { status: 'MISSING', callEnded: true, externalActionsExecuted: false }],
])('whoever leaves work hears what was done: %#', async (blockCalendar, setOutOfOffice, expected) => {
  const close = vi.fn()
  // Spreading undefined adds no key, so the adapter is truly absent and not one that answers
  // undefined.
  const services = scripted({ ...(blockCalendar && { blockCalendar }), setOutOfOffice }).adapters
  const leave = (input: object) => VoiceCoreR11.executeLeaveWorkSequenceR11(input, { ...services, voice: { close } })
  expect((await leave({})).status).toBe('APPROVAL_REQUIRED')
  // Must be checked before the approved run, which uses the same mock and may close the call.
  expect(close).not.toHaveBeenCalled()
  expect(await leave({ approval })).toMatchObject(expected)
})

/**
 * The complete consent to imitate one's own voice; each refused case below changes a single field
 * of it.
 */
const own = { voiceOwner: 'user', optIn: true, deviceLocalReference: true, localReference: sound }

test.each([
  [own, 'completed'],
  [{ ...own, voiceOwner: 'User' }, 'own-voice-opt-in-required'],
  [{ ...own, optIn: 'true' }, 'own-voice-opt-in-required'],
  [{ ...own, uploadReference: true }, 'server-voice-reference-forbidden'],
])('only one’s own voice is imitated, on the device: %#', async (input, expected) => {
  const { adapters, calls } = scripted({ cloneOwnVoiceLocally: 'voice', translateVideoWithLocalOwnVoiceReferences: 1 })
  const { status, code } = await VoiceCoreR11.cloneOwnVoiceFromSampleR11(input, adapters)
  // A refusal is told by its code and a success by its status, so one column can hold both.
  expect(code ?? status).toBe(expected)
  expect(calls).toHaveLength(expected === 'completed' ? 1 : 0)
  // One speaker who isn't the user refuses the whole video, although the other entry is complete.
  const speakers = [own, { ...own, voiceOwner: 'friend' }]
  const answer = await VoiceCoreR11.translateVideoPreservingSpeakersR11({ video: sound, speakers }, adapters)
  expect(answer.code).toBe('third-party-voice-cloning-out-of-scope')
})

// Each input falls short in one respect. A level of 1.2 refuses the whole spectrum, "Camera" isn't
// accepted for its capital letter, an empty Blob has size 0, and a rate of 3 is read as null,
// which leaves no setting at all.
test.each([
  ['startProactiveVoiceAudioR11', { sessionLive: true }, 'consent-required'],
  ['startProactiveVoiceAudioR11', { proactiveAudioConsent: true }, 'live-session-required'],
  ['attachCameraScreenFeedToVoiceSessionR11', { captureConsent: true, source: 'Camera' }, 'capture-source-invalid'],
  ['generateMusicInChatR11', { prompt: 'a waltz' }, 'consent-required'],
  ['buildLiveMicrophoneSpectrumForComposerR11', { levels: [0.5, 1.2] }, 'spectrum-levels-required'],
  ['buildSourceGroundedPodcastFromDocumentsR11', { script: 'a' }, 'attached-documents-required'],
  ['prepareRenderedVoiceNoteDownloadR11', { audioBlob: new Blob([]) }, 'rendered-audio-required'],
  ['controlVoiceEmotionProsodyR11', { rate: 3 }, 'prosody-control-required'],
  ['prepareVoiceWakeWordActivationR11', { enabled: true, consent: true, phrase: ' ' }, 'wake-phrase-required'],
] as const)('%s refuses %j', async (name, input, code) => {
  const operation = VoiceCoreR11[name] as (input: object, adapters?: Adapters) => Promise<{ code?: unknown }>
  // No adapters are passed, so the code also shows that the input is judged before a missing
  // adapter is reported.
  expect((await operation(input)).code).toBe(code)
})

test('a script that is too long for an episode is refused, and one that fits is spoken whole', async () => {
  const { adapters, calls } = scripted({ createSourceGroundedPodcastDraft: { ok: true } })
  // The repeated ID and the blank one have to disappear, which leaves ['d'].
  const make = (script: string) =>
    VoiceCoreR11.buildSourceGroundedPodcastFromDocumentsR11({ attachedDocumentIds: ['d', 'd', ' '], script }, adapters)
  // 35,000 characters are refused outright and 25,000 go through uncut, apart from the blank at
  // the end. The refusal makes no call, so calls[0] below belongs to the second script.
  expect(await make('word '.repeat(7000))).toMatchObject({ ok: false, error: /^script check: / })
  await make('word '.repeat(5000))
  expect(calls[0]![1]).toMatchObject({ documentIds: ['d'], script: 'word '.repeat(5000).trim(), publish: false })
})

test('speakers go by the names that they were given', () => {
  const segments = [{ speakerId: 'a', start: 90_000, text: 'x' }, { speakerId: 'b' }, null]
  const label = (speakerLabels: object) =>
    VoiceCoreR11.labelMeetingTranscriptSpeakersR11({ segments, speakerLabels }).data?.segments
  // An empty label falls back to the speaker's ID, and a start of 90,000 comes back as 0. The null
  // entry keeps its place with empty fields, so the list stays as long as it was told.
  expect(label({ a: 'Kim', b: '' })).toMatchObject([
    { speakerLabel: 'Kim', start: 0 },
    { speakerLabel: 'b' },
    { speakerId: '', speakerLabel: '' },
  ])
})

test('the steps of a conversation are connected', () => {
  const states = [{ id: 'name' }, { id: 'end', terminal: true }]
  const check = (input: object) =>
    VoiceCoreR11.buildVoiceCollectionStateMachineR11({ states, initialState: 'name', ...input })
  expect(check({ transitions: [{ from: 'name', to: 'end', when: 'told' }] }).ok).toBe(true)
  // A transition has to say when it happens; one without a condition is refused.
  expect(check({ transitions: [{ from: 'name', to: 'end' }] }).code).toBe('state-transition-invalid')
  // "two words" can't be read as an ID. The whole machine is refused, not just that state left
  // out.
  expect(check({ states: [...states, { id: 'two words' }] }).code).toBe('state-machine-invalid')
})
