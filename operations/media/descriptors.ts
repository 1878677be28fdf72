/*
 * Turns requests about showing or setting media into plain data; nothing is applied here. Nearly
 * all operations go through describes, which refuses input that is no plain record before the
 * describing function clamps numbers or checks choices and answers with ready or invalid. The
 * warning for graphic pictures is the exception: it waits for the mediaGuard adapter before it
 * describes anything. No state is kept between calls.
 */
import type { Given } from '#operations/kit/read'
import {
  cleanRecord,
  type Input,
  invalid,
  notApproved,
  type Operation,
  type Result,
  ready,
  result,
  text,
  within,
} from '#operations/media/frame'
import { isPlainRecord } from '#rules/record'

/** An operation that only describes what the page shall show or set: no adapter has a part in it. */
const describes =
  <Names extends string, Data>(needs: string, describe: (input: Input) => Result<Data> | Result<never>) =>
  async (input?: Given<Names>): Promise<Result<Data>> =>
    isPlainRecord(input) ? describe(input) : invalid(needs)

interface Filter {
  most: number
  css: (amount: number) => string
}

/**
 * The unit of most is the one css writes: pixels for blur, percent for the others. One amount
 * drives both parts of detail, so 33 gives saturate(83.5%) contrast(88.45%), and 100 goes no lower
 * than 50% and 65%.
 */
const filters = {
  blur: { most: 20, css: (amount) => `blur(${amount}px)` },
  grayscale: { most: 100, css: (amount) => `grayscale(${amount}%)` },
  sepia: { most: 100, css: (amount) => `sepia(${amount}%)` },
  opacity: { most: 100, css: (amount) => `opacity(${amount}%)` },
  detail: { most: 100, css: (amount) => `saturate(${100 - amount * 0.5}%) contrast(${100 - amount * 0.35}%)` },
} satisfies Record<string, Filter>

/** At full strength unless told. */
const filter = (kind: keyof typeof filters) =>
  describes<'intensity', object>('A filter input object is required.', (input) => {
    const { most, css } = filters[kind]
    // Here most is ceiling and fallback at once: for blur, 35 and 'abc' both end as 20, while null
    // counts as 0 and gives blur(0px).
    const intensity = within(input.intensity, 0, most, most)
    return ready({ kind, intensity, cssFilter: css(intensity), appliesTo: 'image-only' })
  })

const playback = <Names extends string, Data>(describe: (input: Input) => Data) =>
  describes<Names, Data>('A playback settings object is required.', (input) => ready(describe(input)))

const ratios = ['auto', '1:1', '3:2', '2:3', '4:3', '3:4', '16:9', '9:16', '21:9']

const aspectRatio = describes<'aspectRatio', { field: string; value: string }>(
  'An options object is required.',
  (input) => {
    const value = text(input.aspectRatio, 80)
    // The whole text has to equal an entry: ' 4:3 ' passes because text has trimmed it, 16:10 is
    // refused.
    return ratios.includes(value)
      ? ready({ field: 'aspectRatio', value })
      : invalid('The selected option is outside the supported draft choices.')
  },
)

/**
 * The fixed fields follow the spread so that a caller can't override them: kind 'x' with width 9
 * comes out as kind 'resolution' with width 9.
 */
const resolution = describes<string, Input>('A picker input object is required.', (input) =>
  ready({ ...cleanRecord(input), kind: 'resolution', requiresRelayValidation: true }),
)

/** What is hard to look at waits for the user, and the output rules see it first. */
const prepareGraphicImageWarningR12: Operation = async (input, adapters) => {
  if (!isPlainRecord(input)) return invalid('A media warning descriptor is required.')
  const graphic = input.graphic === true
  const acknowledged = input.acknowledged === true
  const contentKind = text(input.contentKind, 40) || 'image'
  // The guard is asked even when graphic is false or the user has already acknowledged, so an
  // acknowledgement never replaces the approval. Null means yes; a missing or failing guard gives
  // a refusal.
  const refusal = await notApproved(
    {
      guard: 'mediaGuard',
      request: { contentKind, graphic },
      options: { checks: ['checkNsfwOutputR4', 'runOutputGuardrailsR4'] },
      absent: 'The media output-policy adapter is not wired.',
      denied: 'The media output policy did not approve the content.',
      failed: 'The media output policy could not be checked.',
    },
    adapters,
  )
  if (refusal) return refusal
  const showWarning = graphic && !acknowledged
  // The last field follows graphic, not showWarning, so it stays true once the user has
  // acknowledged and the status is descriptor-ready.
  const warning = { showWarning, acknowledged, contentKind, continueRequiresExplicitUserAction: graphic }
  return result(true, showWarning ? 'confirmation-required' : 'descriptor-ready', warning)
}

/**
 * Two pairs of names share one function each, so a change to aspectRatio or resolution reaches
 * both. The general intensity falls back to 50, a single filter to its full strength. The
 * reference list is judged by its length alone: an empty one passes with a count of 0, and 17
 * entries are refused.
 */
export const descriptors = {
  blurImagesInChatR12: filter('blur'),
  grayscaleImagesInChatR12: filter('grayscale'),
  sepiaImagesInChatR12: filter('sepia'),
  reduceImageOpacityR12: filter('opacity'),
  reduceImageDetailR12: filter('detail'),
  prepareGraphicImageWarningR12,

  setMediaFilterIntensityR12: describes<'intensity', object>('A filter intensity object is required.', (input) =>
    ready({ intensity: within(input.intensity, 0, 100, 50), settingPath: 'mediaFilters.intensity' }),
  ),

  setDefaultVideoPlaybackSpeedR12: playback<'playbackRate', object>((input) => ({
    playbackRate: within(input.playbackRate, 0.25, 4, 1),
  })),
  setVideoAutoMuteR12: playback<'enabled', object>((input) => ({ muted: input.enabled === true })),
  buildVideoJumpControlsR12: playback<'seconds', object>((input) => ({
    seconds: within(input.seconds, 1, 120, 10),
    directions: ['backward', 'forward'],
  })),
  buildMediaHoverControlsR12: describes<'mediaId', object>('A media item descriptor is required.', (input) =>
    ready({
      controls: ['play-pause', 'mute', 'playback-speed', 'jump-backward', 'jump-forward'],
      mediaId: text(input.mediaId, 180),
    }),
  ),

  setImageGenerationAspectRatioR12: aspectRatio,
  buildImageAspectRatioPickerR12: aspectRatio,
  setImageGenerationOutputResolutionR12: resolution,
  setImageResolutionChoiceR12: resolution,

  setImageGenerationReferenceImagesR12: describes<'references', object>(
    'Up to 16 reference images are supported by this draft contract.',
    ({ references }) =>
      Array.isArray(references) && references.length <= 16
        ? ready({ referenceCount: references.length, requiresUserAttachedMedia: true })
        : invalid('Up to 16 reference images are supported by this draft contract.'),
  ),
  buildImageNegativePromptFieldR12: describes<'value', object>('A negative-prompt field input is required.', (input) =>
    ready({ value: text(input.value, 2000), maxLength: 2000, relayMustConfirmSupport: true }),
  ),
}
