/*
 * Passes generation requests, and the settings and history that belong to them, to their adapters.
 * Nearly all are tasks built by taskOf or tasksOf and need no code of their own. A picture
 * requested by a model takes a longer path: its input is copied, a guard judges the request, and
 * only after a yes does the tool get the copy.
 */
import { invalid, notApproved, type Operation, requestOf, taskOf, tasksOf } from '#operations/media/frame'
import { isPlainRecord } from '#rules/record'

/**
 * Not exported on its own, so that the guarded operation below stays the way to it from outside.
 */
const callTool = taskOf({
  adapter: 'agentTool',
  operation: 'model-called-image-generation-tool',
  absent: 'Tool execution and the tool dispatch of the chat are not available.',
})

/** A model may ask for a picture. It gets the one that the rules for its tools have seen, or none. */
const prepareModelCalledImageGenerationToolR12: Operation = async (input, adapters) => {
  if (!isPlainRecord(input)) return invalid('A model-called image generation tool request is required.')
  // The copy has to be made before the wait. A guard that changes a nested prompt in the input
  // while it judges then can't change what the tool receives.
  const judged = requestOf(input)
  const refusal = await notApproved(
    {
      guard: 'guardTool',
      request: input,
      options: { tool: 'image-generation' },
      absent: 'The per-tool guard adapter is not wired.',
      denied: 'The per-tool policy did not approve this image-generation request.',
      failed: 'The per-tool guard could not be completed.',
    },
    adapters,
  )
  // A null refusal is the yes. The tool may still answer MISSING if its own adapter isn't there.
  return refusal ?? callTool(judged, adapters)
}

/**
 * The adapter name also decides how much travels: those listed in makers get shortened requests,
 * while settings and chatMediaHistory get everything. Polling stands apart from the other video
 * tasks because its messages differ.
 */
export const generation = {
  ...tasksOf('settings', 'The settings adapter of the persisted blob vexora_v6 is not wired.', [
    'setPerContentTypeFilterPreferencesR12',
    'persistMediaFilterPreferencesR12',
    'saveMediaFilterPresetR12',
    'manageImageGenerationStylePresetsR12',
    'managePhotoTransformStylePresetsR12',
    'manageSavedImageGenerationPresetsR12',
  ]),
  ...tasksOf('relayGeneration', 'The relay-side media-generation route is not verified.', [
    'generateInteractiveTextTo3DPreviewR12',
    'generateImageVariationsR12',
    'retryFailedImageVariationR12',
    'setImageGenerationQualityComplexityR12',
    'transformPhotoWithPromptR12',
    'generateVisualStoryScenesR12',
    'generateDailyIllustratedPlannerImageR12',
    'generateImageVariationsGridR12',
  ]),
  ...tasksOf(
    'videoGeneration',
    'The video-generation leg and its relay route are not verified.',
    [
      'generateVideoVariationsR12',
      'prepareVideoFirstFrameImageR12',
      'generateImageToVideoR12',
      'setVideoDurationAndResolutionR12',
    ],
    'A video generation request is required.',
  ),
  ...tasksOf('videoGeneration', 'The video-generation relay route is not verified.', ['pollAsyncVideoTaskStatusR12']),
  ...tasksOf('audioGeneration', 'The audio-generation relay route is not verified.', ['generateSongFromPromptR12']),
  ...tasksOf('promptOptimiser', 'The prompt-optimiser adapter is not wired.', ['optimiseVideoPromptR12']),
  ...tasksOf('mediaHistory', 'The media-run metadata adapter is not wired.', ['autoTitleVideoRunR12']),

  manageMediaRunHistoryR12: taskOf({
    adapter: 'chatMediaHistory',
    operation: 'manage-media-run-history',
    needs: 'A media history request is required.',
    absent: 'The chat library offers no media-run history of its own, and no other history stands in for it.',
  }),

  prepareModelCalledImageGenerationToolR12,
}
