/*
 * Builds, once at load, the fixed list of image and video models that the studio offers. Three
 * small helpers make setting fields, named tables group those fields per model family, and two
 * factories join a table with an id, a label, allowed media and request paths into one entry.
 * Since constants are initialised from top to bottom, helpers and tables must stand above the
 * entries that use them. Several entries point to the same settings table, so a table edited in
 * place changes each of them.
 */
import type { GenModel, SettingField } from '#studio/types'

/**
 * Being first doesn't make 'auto' the default: imageModel133 names '1:1' itself.
 */
export const IMAGE_ASPECT133: readonly string[] = ['auto', '1:1', '4:3', '3:4', '16:9', '9:16']
export const VIDEO_ASPECT133: readonly string[] = ['16:9', '9:16', '1:1']
export const SOUL_ASPECT133: readonly string[] = ['9:16', '16:9', '4:3', '3:4', '1:1', '2:3', '3:2']
/**
 * Unlike the common video list, this one has 4:3, 3:4 and the wide 21:9, so its models also carry
 * their own aspectFamily.
 */
export const SEEDANCE_ASPECT133: readonly string[] = ['16:9', '4:3', '1:1', '3:4', '9:16', '21:9']

/**
 * The list is copied, so a field never shares its array with the readonly constant or with another
 * field. Nothing checks that the default is among the values; the caller has to see to it. Values
 * are strings even where they look like numbers, as in numImages.
 */
const choice = (values: readonly string[], first: string): SettingField => ({
  type: 'enum',
  values: [...values],
  default: first,
})
/**
 * The default is 5 whatever the limits, so a range has to include 5. seconds(3, 15) does;
 * seconds(6, 10) would start below its own minimum.
 */
const seconds = (min: number, max: number): SettingField => ({ type: 'range', min, max, default: 5 })
const flag = (first: boolean): SettingField => ({ type: 'boolean', default: first })

/**
 * Any string is accepted as a key, so the compiler won't catch a misspelt setting name. Orders
 * carry settings under these names, and other code reads some of them, such as aspectRatio,
 * directly.
 */
type Settings = Record<string, SettingField>

/**
 * The common table, used by models of several makers. videoModel133 passes it on without a copy,
 * so a limit that holds for one model alone needs a table of its own.
 */
export const GEN_VIDEO_SETTINGS140: Settings = {
  aspectRatio: choice(VIDEO_ASPECT133, '16:9'),
  resolution: choice(['720p', '1080p'], '720p'),
  duration: seconds(4, 10),
}
/**
 * Differs from the common table only in duration, which runs from 3 to 15 instead of 4 to 10.
 */
export const GEN_KLING_TURBO_SETTINGS140: Settings = {
  aspectRatio: choice(VIDEO_ASPECT133, '16:9'),
  resolution: choice(['720p', '1080p'], '720p'),
  duration: seconds(3, 15),
}
/**
 * There is no resolution to choose: the standard, pro and 4K entries share this table and differ
 * by their paths. cfgScale is written out because seconds would give it a default of 5, outside 0
 * to 1, and no step.
 */
export const GEN_KLING3_SETTINGS140: Settings = {
  aspectRatio: choice(VIDEO_ASPECT133, '16:9'),
  duration: seconds(3, 15),
  sound: flag(true),
  cfgScale: { type: 'range', min: 0, max: 1, step: 0.01, default: 0.5 },
  multiShots: flag(false),
}
/**
 * Neither aspectRatio nor duration exists here, so code that reads the settings of such a run must
 * cope without them.
 */
export const GEN_KLING_MOTION_SETTINGS140: Settings = {
  keepOriginalSound: flag(true),
  characterOrientation: choice(['video', 'image'], 'video'),
}
export const GEN_SEEDANCE2_SETTINGS140: Settings = {
  aspectRatio: choice(SEEDANCE_ASPECT133, '16:9'),
  duration: seconds(4, 15),
  generateAudio: flag(true),
  resolution: choice(['480p', '720p', '1080p', '4k'], '720p'),
}
/**
 * Serves both the fast and the mini entry. It matches the table above except that resolution ends
 * at 720p.
 */
export const GEN_SEEDANCE2_FAST_SETTINGS140: Settings = {
  aspectRatio: choice(SEEDANCE_ASPECT133, '16:9'),
  duration: seconds(4, 15),
  generateAudio: flag(true),
  resolution: choice(['480p', '720p'], '720p'),
}
export const GEN_SEEDANCE25_SETTINGS140: Settings = {
  aspectRatio: choice(SEEDANCE_ASPECT133, '16:9'),
  duration: seconds(4, 30),
  resolution: choice(['480p', '720p'], '720p'),
  generateAudio: flag(true),
  outputFormat: choice(['mp4', 'mov'], 'mp4'),
}
/**
 * Also the base of the extend table below, so a field added here turns up there too.
 */
export const GEN_SEEDANCE25_EDIT_SETTINGS140: Settings = {
  resolution: choice(['480p', '720p'], '720p'),
  generateAudio: flag(true),
  outputFormat: choice(['mp4', 'mov'], 'mp4'),
}
/**
 * The spread comes last, so a duration added to the edit table would replace the 4 to 30 given
 * here.
 */
export const GEN_SEEDANCE25_EXTEND_SETTINGS140: Settings = {
  duration: seconds(4, 30),
  ...GEN_SEEDANCE25_EDIT_SETTINGS140,
}

/**
 * A function and not a constant, so that each model gets its own object and changing one size
 * leaves the others alone.
 */
const submitSize = () => ({ width: 1024, height: 1024 })

/**
 * Each call builds its settings afresh, so image models share no fields, unlike video models. An
 * entry that names no paths gets the plain text path 'image', and each takes up to eight reference
 * pictures.
 */
export function imageModel133(id: string, label: string, paths: GenModel['paths'] = { text: 'image' }): GenModel {
  return {
    id,
    surface: 'image',
    label,
    roles: { reference: 8 },
    settings: {
      aspectRatio: choice(IMAGE_ASPECT133, '1:1'),
      resolution: choice(['1k', '2k', '4k'], '1k'),
      numImages: choice(['1', '2', '3', '4'], '1'),
    },
    paths,
    aspectFamily: 'IMAGE_ASPECT',
    submitSize: submitSize(),
  }
}

/**
 * Roles give the number of media allowed per kind. A role left out counts as not accepted: when an
 * order is sent, media of that role are dropped, so with the empty default a model gets the prompt
 * alone.
 */
export function videoModel133(
  id: string,
  label: string,
  roles: GenModel['roles'] = {},
  paths: GenModel['paths'] = { text: 'image' },
  settings: Settings = {},
  extra: Partial<GenModel> = {},
): GenModel {
  // The extra fields are spread last so that they win: with seedance, aspectFamily 'VIDEO_ASPECT'
  // becomes 'SEEDANCE_ASPECT'. Spread first, they would be overwritten by the defaults.
  return {
    id,
    surface: 'video',
    label,
    roles,
    settings,
    paths,
    aspectFamily: 'VIDEO_ASPECT',
    submitSize: submitSize(),
    ...extra,
  }
}

/**
 * Belongs with the settings tables that use SEEDANCE_ASPECT133, so that family and offered ratios
 * agree. The const assertion keeps the literal type instead of widening it to string.
 */
const seedance = { aspectFamily: 'SEEDANCE_ASPECT' } as const

/**
 * All models there are. The order is that of the list in the studio; the first of each surface is its default, and where
 * one can't make a picture, the next one tries.
 */
export const GEN_MODELS133: readonly GenModel[] = [
  imageModel133('flux', 'Flux'),
  imageModel133('nanobanana', 'Nanobanana'),
  imageModel133('turbo', 'Turbo'),
  imageModel133('sana', 'Sana'),
  videoModel133(
    'kling-2.5',
    'Kling 2.5',
    { start: 1 },
    { image: 'kling-video/v2.5-turbo/standard/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'kling-2.6',
    'Kling 2.6',
    { start: 1 },
    { text: 'kling-video/v2.6/pro/text-to-video', image: 'kling-video/v2.6/pro/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'kling-3-turbo',
    'Kling 3.0 Turbo',
    { start: 1 },
    { text: 'kling-video/v3.0-turbo/text-to-video', image: 'kling-video/v3.0-turbo/image-to-video' },
    GEN_KLING_TURBO_SETTINGS140,
  ),
  videoModel133(
    'kling-3-std',
    'Kling 3.0 Standard',
    { start: 1, end: 1 },
    {
      text: 'kling-video/v3.0/std/text-to-video',
      image: 'kling-video/v3.0/std/image-to-video',
      firstLast: 'kling-video/v3.0/std/image-to-video',
    },
    GEN_KLING3_SETTINGS140,
  ),
  videoModel133(
    'kling-3-pro',
    'Kling 3.0 Pro',
    { start: 1, end: 1 },
    {
      text: 'kling-video/v3.0/pro/text-to-video',
      image: 'kling-video/v3.0/pro/image-to-video',
      firstLast: 'kling-video/v3.0/pro/image-to-video',
    },
    GEN_KLING3_SETTINGS140,
  ),
  videoModel133(
    'kling-3-4k',
    'Kling 3.0 4K',
    { start: 1, end: 1 },
    {
      text: 'kling-video/v3.0/4k/text-to-video',
      image: 'kling-video/v3.0/4k/image-to-video',
      firstLast: 'kling-video/v3.0/4k/image-to-video',
    },
    GEN_KLING3_SETTINGS140,
  ),
  videoModel133(
    'kling-3-motion-std',
    'Kling 3.0 Motion Control',
    { start: 1, video: 1 },
    { text: 'kling-video/v3/motion-control/std' },
    GEN_KLING_MOTION_SETTINGS140,
  ),
  videoModel133(
    'kling-3-motion-pro',
    'Kling 3.0 Motion Control Pro',
    { start: 1, video: 1 },
    { text: 'kling-video/v3/motion-control/pro' },
    GEN_KLING_MOTION_SETTINGS140,
  ),
  videoModel133(
    'kling-o1',
    'Kling O1 (Omni)',
    { start: 1, end: 1 },
    { firstLast: 'kling-video/omni/first-last-frame' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'kling-o3',
    'Kling O3',
    { start: 1, end: 1 },
    { firstLast: 'kling-video/o3/first-last-frame' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'seedance-2',
    'Seedance 2.0',
    { start: 1, end: 1, reference: 9, video: 3, audio: 3 },
    {
      text: 'bytedance/seedance-2.0/text-to-video',
      image: 'bytedance/seedance-2.0/image-to-video',
      reference: 'bytedance/seedance-2.0/reference-to-video',
    },
    GEN_SEEDANCE2_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'seedance-2-fast',
    'Seedance 2.0 Fast',
    { start: 1, end: 1, reference: 9, video: 3, audio: 3 },
    {
      text: 'bytedance/seedance-2.0/fast/text-to-video',
      image: 'bytedance/seedance-2.0/fast/image-to-video',
      reference: 'bytedance/seedance-2.0/fast/reference-to-video',
    },
    GEN_SEEDANCE2_FAST_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'seedance-2-mini',
    'Seedance 2.0 Mini',
    { start: 1, end: 1, reference: 9, video: 3, audio: 3 },
    {
      text: 'bytedance/seedance-2.0/mini/text-to-video',
      image: 'bytedance/seedance-2.0/mini/image-to-video',
      reference: 'bytedance/seedance-2.0/mini/reference-to-video',
    },
    GEN_SEEDANCE2_FAST_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'seedance-2.5',
    'Seedance 2.5',
    { start: 1, end: 1, reference: 30, video: 10, audio: 10 },
    {
      text: 'bytedance/seedance-2.5/text-to-video',
      image: 'bytedance/seedance-2.5/image-to-video',
      reference: 'bytedance/seedance-2.5/reference-to-video',
    },
    GEN_SEEDANCE25_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'seedance-2.5-edit',
    'Seedance 2.5 Edit',
    { video: 1, reference: 30, audio: 10 },
    { video: 'bytedance/seedance-2.5/video-edit' },
    GEN_SEEDANCE25_EDIT_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'seedance-2.5-extend',
    'Seedance 2.5 Extend',
    { video: 1, reference: 30, audio: 10 },
    { video: 'bytedance/seedance-2.5/video-extend' },
    GEN_SEEDANCE25_EXTEND_SETTINGS140,
    seedance,
  ),
  videoModel133(
    'wan-2.6',
    'Wan 2.6',
    { start: 1 },
    { text: 'wan/v2.6/text-to-video', image: 'wan/v2.6/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'wan-2.7',
    'Wan 2.7',
    { start: 1 },
    { text: 'wan/v2.7/text-to-video', image: 'wan/v2.7/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'wan-3',
    'Wan 3.0',
    { start: 1 },
    { text: 'alibaba/wan-3.0/text-to-video', image: 'alibaba/wan-3.0/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'wan-3-prime',
    'Wan 3.0 Prime',
    { start: 1 },
    { text: 'alibaba/wan-3.0-prime/text-to-video', image: 'alibaba/wan-3.0-prime/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'ltx-2.5-fast',
    'LTX 2.5 Fast',
    {},
    { text: 'lightricks/ltx-2.5/text-to-video/fast' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'ltx-2.5-pro',
    'LTX 2.5 Pro',
    {},
    { text: 'lightricks/ltx-2.5/text-to-video/pro' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'minimax-h3',
    'MiniMax H3',
    { start: 1 },
    { text: 'minimax/h3/text-to-video', image: 'minimax/h3/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'minimax-hailuo-2.3',
    'MiniMax Hailuo 2.3',
    { start: 1 },
    { text: 'minimax/hailuo-2.3/standard/text-to-video', image: 'minimax/hailuo-2.3/standard/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'pixverse-6',
    'PixVerse 6',
    { start: 1 },
    { text: 'pixverse/v6/text-to-video', image: 'pixverse/v6/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'grok-imagine-video-1.5',
    'Grok Imagine Video 1.5',
    { reference: 8, video: 3 },
    { reference: 'xai/grok-imagine-video/v1.5/reference-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'happy-horse-1',
    'Happy Horse 1.0',
    { start: 1 },
    { text: 'alibaba/happy-horse/text-to-video', image: 'alibaba/happy-horse/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
  videoModel133(
    'happy-horse-1.1',
    'Happy Horse 1.1',
    { start: 1 },
    { text: 'alibaba/happy-horse/v1.1/text-to-video', image: 'alibaba/happy-horse/v1.1/image-to-video' },
    GEN_VIDEO_SETTINGS140,
  ),
]
