/*
 * Declares the image, OCR and image-library operations as one table of data, with the shared
 * factories tasksOf and taskOf turning each entry into an operation. Groups that differ only by
 * name share an adapter and a message, while operations with rules of their own are spelled out.
 * Two kinds of guard keep people out of the work: a `refuses` function looks at the input and
 * answers null to let it pass, and a `rejects` function looks at data that came back. Nothing here
 * holds state between calls.
 */
import {
  type Input,
  invalid,
  missing,
  mostText,
  outOfScope,
  type Result,
  taskOf,
  tasksOf,
  text,
} from '#operations/media/frame'
import { speaksOfPeople } from '#operations/media/persons'
import { isPlainRecord } from '#rules/record'

/**
 * Unanchored and case-blind, so it also hits inside longer words: "surface" is refused because it
 * contains "face". There is no g flag, so repeated test() calls don't carry a position over from
 * one input to the next.
 */
const people = /person|people|face|identity|biometric|surveillance|track/i

/** Only things are labelled, and only by a model that doesn't run on this device. */
function refusesLabels({ subjectKind, labelRequest, executionMode, localModel }: Input): Result | null {
  // One of the two fields is enough to refuse. This runs before the check of the execution mode,
  // so a local request about people is told that it is out of scope, not that a model is missing.
  if (people.test(text(subjectKind, mostText)) || people.test(text(labelRequest, mostText))) {
    return outOfScope('Person identification, facial recognition, biometrics and surveillance are excluded.')
  }
  // Only the word 'local' or a real boolean true stops the task here; null means there is no
  // objection.
  return executionMode === 'local' || localModel === true
    ? missing('Local model execution is blocked by the current localhost policy.')
    : null
}

function refusesPair({ images, comparisonMode }: Input): Result | null {
  // The array test comes first so that length can be trusted; one image or three are refused
  // alike.
  if (!Array.isArray(images) || images.length !== 2) return invalid('Exactly two attached images are required.')
  return /identity|same person|face match|biometric/i.test(text(comparisonMode, mostText))
    ? outOfScope('Person/face identity comparison is excluded.')
    : null
}

/**
 * The reason is fixed when the table is built and the data comes later. For { labels: [{ name:
 * 'face' }] } the search goes through the record, the list and the inner record to the string,
 * finds "face" and refuses the whole result.
 */
const rejectsPeople = (reason: string) => (data: unknown) => (speaksOfPeople(data) ? outOfScope(reason) : null)

/**
 * The groups are spread into one object, so a name used twice would silently replace the earlier
 * entry; names have to be unique across all groups.
 */
export const vision = {
  ...tasksOf('vision', 'The approved vision adapter is not wired.', [
    'prepareHighResolutionRegionCropR12',
    'buildVisualGroundingMarkersR12',
    'answerChartTableValuesFromImageR12',
    'analyseAttachedPhotographsR12',
    'prepareVisionZoomInToolR12',
    'answerThreeDimensionalSpatialQuestionsR12',
    'prepareMultiResolutionImageZoomR12',
  ]),
  ...tasksOf('ocr', 'The OCR contract of the relay is not wired.', [
    'extractTypedFieldsWithOcrR12',
    'verifyDocumentExtractionWithTwoReadsR12',
  ]),
  ...tasksOf('batchOcr', 'The batch OCR and file runner is not wired.', ['batchOcrAcrossFilesR12']),
  ...tasksOf('structuredVerifier', 'The structured-output verifier adapter is not wired.', [
    'selectBestOfNWithVerifierR12',
  ]),
  ...tasksOf('skillRegistry', 'The skill-registry adapter is not wired.', [
    'prepareGifStickerMakerSkillR12',
    'prepareVisionAnalysisSkillR12',
    'prepareMultimodalToolkitSkillR12',
  ]),
  ...tasksOf('chatWidget', 'The widget adapter of the chat library is not wired.', ['preparePlayableChatGameR12']),

  classifyImageWithNaturalLanguageLabelsR12: taskOf({
    adapter: 'vision',
    operation: 'classify-non-person-image-content',
    needs: 'An image classification request is required.',
    refuses: refusesLabels,
    terms: { scope: 'non-person-object-content-labels-only', executionMode: 'approved-non-local-only' },
    rejects: rejectsPeople('The vision result contained person/face-identification content and was rejected.'),
    absent: 'No approved non-local image-classification adapter is wired.',
  }),

  compareTwoAttachedImagesR12: taskOf({
    adapter: 'vision',
    operation: 'compare-two-images-non-person-content',
    needs: 'Exactly two attached images are required.',
    refuses: refusesPair,
    terms: { scope: 'non-person-visual-content-comparison-only', identityMatching: false },
  }),

  annotateImageWithBoundingBoxesR12: taskOf({
    adapter: 'vision',
    operation: 'annotate-non-person-object-bounds',
    needs: 'An image annotation request is required.',
    terms: { scope: 'non-person-object-boxes-only' },
    rejects: rejectsPeople('Person/face annotation content was rejected.'),
  }),

  searchLocalImageLibraryByDescriptionR12: taskOf({
    adapter: 'libraryIndex',
    operation: 'search-device-image-library-by-description',
    needs: 'A library search description is required.',
    // A query that text() leaves empty is refused with the same words as `needs`.
    refuses: ({ query }) => (text(query, 300) ? null : invalid('A library search description is required.')),
    absent: 'The embedding index of the image library on this device is not verified.',
  }),

  detectNearDuplicateLibraryImagesR12: taskOf({
    adapter: 'libraryIndex',
    operation: 'detect-near-duplicate-library-images',
    needs: 'A device image-library selection is required.',
    absent: 'The perceptual index of the image library on this device is not verified.',
  }),

  prepareExtractionWorkbenchR12: taskOf({
    adapter: 'extractionWorkbench',
    operation: 'prepare-json-schema-per-field-extraction-review',
    needs: 'A JSON object schema is required.',
    refuses: ({ schema }) => (isPlainRecord(schema) ? null : invalid('A JSON object schema is required.')),
    terms: { fileExecution: 'R15-file-surface-required' },
    absent: 'The file runner is not available; only the preparation of schema and review is offered.',
  }),
}
