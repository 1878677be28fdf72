/*
 * Checks the media operations from outside, through the merged object and with scripted adapters
 * that record their calls. The cases follow a request along its path: what is refused before an
 * adapter is asked, what is cut or replaced on the way out, and what becomes of the answer. Sizes
 * are chosen just past the limits, so that a lost or added cut shows up.
 */
import { expect, test } from 'vitest'
import type { Adapters } from '#operations/kit/adapters'
import { scripted } from '#operations/kit/double.fixture'
import { MediaCoreR12 } from '#operations/media/library'

const photo = new Blob(['pixels'])

test('media travel only under their names, and never come back themselves', async () => {
  const { adapters, calls } = scripted({
    imageEditing: { ok: true, status: 'odd', data: { left: [photo], apiKey: 'x' } },
  })
  // The request puts five named fields before these, and 100 fields are handed on, so f0 to f94
  // fit and f99 falls away.
  const rest = Object.fromEntries(Array.from({ length: 110 }, (_, index) => [`f${index}`, index]))
  const request = {
    image: photo,
    photo,
    images: Array(20).fill(photo),
    session_key: 'x',
    identityMatching: true,
    ...rest,
  }
  const answer = await MediaCoreR12.restoreFaceRegionInImageR12(request, adapters)
  // The adapter's own status 'odd' gives way to 'ok', the apiKey field is dropped, and the Blob
  // comes back as a mere note that a handle is needed.
  expect(answer).toEqual({ ok: true, status: 'ok', data: { left: [{ mediaHandleRequired: true }] }, reason: '' })
  const [, sent, context] = calls[0] as [string, Record<string, unknown>, object]
  expect(sent.image).toBe(photo)
  expect(sent.images).toHaveLength(16)
  // A Blob under the unlisted name photo becomes null, and the task's terms overwrite the caller's
  // identityMatching of true.
  expect(sent).toMatchObject({
    photo: null,
    identityMatching: false,
    identityRecognition: false,
    operationScope: 'pixel-enhancement-only',
  })
  expect(sent).not.toHaveProperty('session_key')
  expect(sent).not.toHaveProperty('f99')
  expect(context).toEqual({ operation: 'restore-face-pixels-without-identification', version: MediaCoreR12.version })
})

// Success takes the boolean true, so the text 'true' fails, with the fallback status and an empty
// reason. A refusal in proper form keeps its own status and reason.
test.each([
  [{ ok: 'true' }, 'adapter-failed', ''],
  [{ ok: false, status: 'rate-limited', reason: 'Later.' }, 'rate-limited', 'Later.'],
  [null, 'invalid-adapter-result', 'The adapter did not return a successful result.'],
  [new Error('x'), 'adapter-error', 'The media adapter failed.'],
])('an adapter that answers %j has not done it', async (answer, status, reason) => {
  const { adapters } = scripted({ ocr: answer })
  expect(await MediaCoreR12.extractTypedFieldsWithOcrR12({}, adapters)).toEqual({
    ok: false,
    status,
    data: null,
    reason,
  })
})

test('a document is read with all its pages, or not at all', async () => {
  // Each page is longer than the 12,000 characters, and the list longer than the 32 items, of a
  // brief copy. Equality therefore proves that ocr is treated as whole in both directions.
  const data = { pages: Array(100).fill('w'.repeat(13_000)) }
  const { adapters, calls } = scripted({ ocr: { ok: true, data } })
  const read = (pages: number) =>
    MediaCoreR12.extractTypedFieldsWithOcrR12({ pageImages: Array(pages).fill(photo) }, adapters)
  expect((await read(100)).data).toEqual(data)
  expect(calls[0]![1]).toEqual({ pageImages: Array(100).fill(photo) })
  // One page too many is refused outright, since a silent cut to 100 would look like a complete
  // reading.
  expect(await read(101)).toMatchObject({ reason: 'Up to 100 page images can be read at once.' })
})

test('tables, games, layers and selections arrive and come back to their end', async () => {
  const data = { rows: Array.from({ length: 60 }, (_, row) => [`row ${row}`]) }
  const names = ['vision', 'chatWidget', 'layeredImage', 'libraryIndex', 'extractionWorkbench']
  const { adapters, calls } = scripted(Object.fromEntries(names.map((name) => [name, { ok: true, data }])))
  // 60 rows and 20,000 characters both exceed the brief limits of 32 and 12,000, so an adapter
  // wrongly added to makers would fail here.
  const input = { ...data, schema: {}, code: 'x'.repeat(20_000) }
  for (const name of [
    'answerChartTableValuesFromImageR12',
    'preparePlayableChatGameR12',
    'editIndividualImageLayersR12',
    'detectNearDuplicateLibraryImagesR12',
    'prepareExtractionWorkbenchR12',
  ] as const) {
    expect((await MediaCoreR12[name](input, adapters)).data).toEqual(data)
    expect(calls.at(-1)![1]).toMatchObject(input)
  }
  // The telling label comes 61st. If the answer were cut to 32 items before the check, it would
  // pass as harmless cars.
  const people = scripted({ vision: { ok: true, data: [...Array(60).fill('car'), 'a face'] } }).adapters
  expect((await MediaCoreR12.annotateImageWithBoundingBoxesR12({}, people)).status).toBe('out-of-scope')
})

test('a picture written as a text stays one', async () => {
  // imageEditing gets brief requests, yet this text of over 13,000 characters must survive: a
  // base64 picture cut short is no picture. The ordinary prompt of the same size is cut to 12,000.
  const url = `data:image/png;base64,${'A'.repeat(13_000)}`
  const { adapters, calls } = scripted({ imageEditing: { ok: true, data: { url } } })
  const request = { images: [url, { url }], prompt: 'x'.repeat(13_000) }
  expect((await MediaCoreR12.upscaleImageInChatR12(request, adapters)).data).toEqual({ url })
  expect(calls[0]![1]).toEqual({ images: [url, { url }], prompt: 'x'.repeat(12_000) })
})

// The rows cover clamping at both ends, the fallback for what is no number, null as 0, and fixed
// fields that beat the caller's. No adapters are passed, as these operations need none.
test.each([
  ['blurImagesInChatR12', { intensity: 35 }, { intensity: 20, cssFilter: 'blur(20px)' }],
  ['blurImagesInChatR12', { intensity: null }, { cssFilter: 'blur(0px)' }],
  ['blurImagesInChatR12', { intensity: 'abc' }, { cssFilter: 'blur(20px)' }],
  ['grayscaleImagesInChatR12', { intensity: 12.5 }, { cssFilter: 'grayscale(12.5%)' }],
  ['reduceImageDetailR12', { intensity: 33 }, { cssFilter: 'saturate(83.5%) contrast(88.45%)' }],
  ['setMediaFilterIntensityR12', {}, { intensity: 50 }],
  ['setDefaultVideoPlaybackSpeedR12', { playbackRate: 0.1 }, { playbackRate: 0.25 }],
  ['buildVideoJumpControlsR12', { seconds: 0 }, { seconds: 1 }],
  ['setVideoAutoMuteR12', { enabled: 'true' }, { muted: false }],
  ['setImageGenerationAspectRatioR12', { aspectRatio: ' 4:3 ' }, { value: '4:3' }],
  ['setImageResolutionChoiceR12', { kind: 'x', width: 9 }, { kind: 'resolution', width: 9 }],
] as const)('%s of %j', async (name, input, data) => {
  const { ok, data: described } = await MediaCoreR12[name](input)
  expect([ok, described]).toEqual([true, expect.objectContaining(data)])
})

test.each([
  ['setImageGenerationAspectRatioR12', { aspectRatio: '16:10' }, 'invalid-input'],
  ['setImageGenerationReferenceImagesR12', { references: Array(17) }, 'invalid-input'],
  ['selectImageObjectByNameR12', { objectName: ' ' }, 'invalid-input'],
  ['selectImageObjectByNameR12', { objectName: `${'red '.repeat(50)}face` }, 'out-of-scope'],
  ['exportImageLayersAsArtifactsR12', { format: 'pptx-file' }, 'invalid-input'],
  ['requestRelaySideRemoteImageProxyR12', { sourceUrl: 'https://127.0.0.1/a.png' }, 'invalid-input'],
  ['classifyImageWithNaturalLanguageLabelsR12', { subjectKind: 'Faces' }, 'out-of-scope'],
  ['classifyImageWithNaturalLanguageLabelsR12', { subjectKind: 'bird', executionMode: 'local' }, 'MISSING'],
  ['compareTwoAttachedImagesR12', { images: [1] }, 'invalid-input'],
  ['compareTwoAttachedImagesR12', { images: [1, 2], comparisonMode: 'same person' }, 'out-of-scope'],
  ['prepareExtractionWorkbenchR12', { schema: [] }, 'invalid-input'],
  ['generateVideoVariationsR12', [], 'invalid-input'],
] as const)('%s refuses %j before anybody is asked', async (name, input, status) => {
  const all = [
    'imageEditing',
    'buildArtifactDownload',
    'imageProxy',
    'vision',
    'extractionWorkbench',
    'videoGeneration',
  ]
  // All the listed adapters would say yes, so a refusal can only come from the operation itself;
  // the empty list of calls confirms that nobody was asked.
  const { adapters, calls } = scripted(Object.fromEntries(all.map((adapter) => [adapter, { ok: true }])))
  const operation: (input: object, adapters: Adapters) => Promise<{ status: string }> = MediaCoreR12[name]
  expect((await operation(input, adapters)).status).toBe(status)
  expect(calls).toEqual([])
})

// These refusals come after the adapter has answered. A field name such as faceId is enough,
// without any telling text, and the refused data must not leak through.
test.each([
  [{ labels: ['car', 'tree'] }, 'ok'],
  [{ labels: ['a person'] }, 'out-of-scope'],
  [{ boxes: [{ faceId: 1 }] }, 'out-of-scope'],
])('boxes around %j', async (data, status) => {
  const { adapters } = scripted({ vision: { ok: true, data } })
  const answer = await MediaCoreR12.annotateImageWithBoundingBoxesR12({}, adapters)
  expect(answer).toMatchObject({ status, data: status === 'ok' ? data : null })
})

test.each([
  [undefined, 'MISSING', 0],
  [true, 'policy-blocked', 0],
  [{ ok: false, status: 'blocked' }, 'blocked', 0],
  [new Error('x'), 'guard-error', 0],
  [{ ok: true }, 'ok', 1],
])('a model draws only when its guard says yes: %j', async (verdict, status, drawn) => {
  // Leaving the key out tests an absent guard. The verdict true tests a different case: a bare
  // true is no record with ok in it, so it doesn't count as a yes.
  const guard = verdict === undefined ? {} : { guardTool: verdict }
  const { adapters, calls } = scripted({ agentTool: { ok: true }, ...guard })
  const answer = await MediaCoreR12.prepareModelCalledImageGenerationToolR12({ prompt: 'a cat' }, adapters)
  expect(answer.status).toBe(status)
  // The guard's own call is recorded too, so only calls to agentTool are counted.
  expect(calls.filter(([name]) => name === 'agentTool')).toHaveLength(drawn)
})

test('a model draws what was judged', async () => {
  const input = { style: { prompt: 'a cat' } }
  const guardTool = () => {
    // The change is made in place and one level down, so a shallow copy of the input would let 'a
    // secret' through to the tool.
    input.style.prompt = 'a secret'
    return { ok: true }
  }
  const { adapters, calls } = scripted({ guardTool, agentTool: { ok: true } })
  await MediaCoreR12.prepareModelCalledImageGenerationToolR12(input, adapters)
  // The guard's call comes first, which makes the tool's call the second.
  expect(calls[1]![1]).toEqual({ style: { prompt: 'a cat' } })
})

test('a graphic picture waits for the user', async () => {
  const { adapters } = scripted({ mediaGuard: { ok: true } })
  const warn = (input: object) => MediaCoreR12.prepareGraphicImageWarningR12(input, adapters)
  expect(await warn({ graphic: true })).toMatchObject({ status: 'confirmation-required', data: { showWarning: true } })
  // Acknowledging lifts the warning but not the demand for an explicit action, which depends on
  // graphic alone.
  expect(await warn({ graphic: true, acknowledged: true })).toMatchObject({
    status: 'descriptor-ready',
    data: { showWarning: false, continueRequiresExplicitUserAction: true },
  })
})
