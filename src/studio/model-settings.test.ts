/*
 * Pins down how settings are parsed, sized, counted and worded, using real entries of the
 * catalogue, and checks the catalogue's own lists, marks and default roles. Changing a model's
 * defaults or declared settings can therefore break expectations here though no logic has changed.
 */
import { expect, test } from 'vitest'
import { describeGenModel133, genModelMark141, genModelsFor133, getGenModel133 } from '#studio/find-model'
import { defaultRole134, roleNoun135 } from '#studio/media-roles'
import {
  countSetting134,
  formatClock134,
  genBatchFor134,
  metaOf134,
  parseSettings134,
  resolveGenSize134,
  settingValueLabel134,
} from '#studio/model-settings'

const settings = (id: string, raw: unknown) => parseSettings134(getGenModel133(id), raw)

test('settings are brought into the form that the model has', () => {
  // "yes" isn't a boolean, so sound falls back to its default, true. The text "7" becomes the
  // number 7, and foo is dropped because the model doesn't declare it.
  const expected = { aspectRatio: '16:9', duration: 7, sound: true, cfgScale: 0.5, multiShots: false }
  expect(settings('kling-3-std', { sound: 'yes', duration: '7', foo: 1 })).toEqual(expected)
  expect(settings('flux', { foo: 1 })).toEqual({ aspectRatio: '1:1', resolution: '1k', numImages: '1' })
})

// The number 2 is refused because flux lists its counts as texts. With two wrong values, the error
// names the setting that the model declares first, here aspectRatio.
test.each([
  ['flux', { numImages: 2 }, 'Invalid numImages'],
  ['flux', { resolution: '9k', aspectRatio: '2:1' }, 'Invalid aspectRatio'],
  ['kling-2.5', { duration: 12 }, 'Invalid duration'],
  ['kling-2.5', { duration: 'long' }, 'Invalid duration'],
])('%s refuses %j', (id, raw, message) => {
  expect(() => settings(id, raw)).toThrow(message)
})

// At 4k, 21:9 gives 4096 × 9 / 21 = 1755.4, rounded to 1755. "720p" has no entry among the pixel
// sizes, so the longer side is 1024, and 9:16 makes the other 576. "0:5" and "auto" give squares.
test.each([
  [{}, 1024, 1024],
  [{ resolution: '4k', aspectRatio: '21:9' }, 4096, 1755],
  [{ resolution: '720p', aspectRatio: '9:16' }, 576, 1024],
  [{ aspectRatio: '0:5' }, 1024, 1024],
  [{ aspectRatio: 'auto', resolution: '2k' }, 2048, 2048],
])('the size of %j is %i by %i', (values, width, height) => {
  expect(resolveGenSize134(null, values)).toEqual({ width, height })
})

test('how many a press brings', () => {
  const [flux, video] = [getGenModel133('flux'), getGenModel133('wan-3')]
  // "0" is below one and "7" isn't offered, so both end at 1, as does a missing value.
  expect(['4', '0', '7', undefined].map((numImages) => genBatchFor134(flux, { numImages }))).toEqual([4, 1, 1, 1])
  expect(genBatchFor134(video, { numImages: '4' })).toBe(1)
  // The step isn't looked at: only the whole numbers between the bounds count.
  expect(countSetting134({ type: 'range', min: 0, max: 1, step: 0.01 })).toEqual([0, 1])
})

test('what is written about a model and its settings', () => {
  const meta = (id: string) => metaOf134(getGenModel133(id), settings(id, {}))
  // kling-3-std has its sound under another key than generateAudio, so "Audio" isn't written for
  // it.
  expect(['flux', 'seedance-2', 'kling-2.5', 'kling-3-std', 'kling-3-motion-std'].map(meta)).toEqual([
    '1K',
    '720p · 5s · Audio',
    '720p · 5s',
    '5s',
    '',
  ])
  expect(describeGenModel133(getGenModel133('seedance-2.5-edit'))).toBe('Video · 1024 × 1024 · 6 aspects')
  const values = [settingValueLabel134('duration', 5), settingValueLabel134('cfgScale', 0.5), formatClock134(59.9)]
  expect(values).toEqual(['5s', '0.5', '0:59'])
})

test('the catalogue is as it was meant', () => {
  expect(genModelsFor133('image').map(({ id }) => id)).toEqual(['flux', 'nanobanana', 'turbo', 'sana'])
  expect(genModelsFor133('video')).toHaveLength(28)
  // Ids are matched with their case, whereas the mark for "Kling-3-pro" below is found despite its
  // capital.
  expect(() => getGenModel133('FLUX')).toThrow('Unknown model: FLUX')
  const swatches = { nanobanana: 57, turbo: 46, sana: 89, 'seedance-2': 165, 'seedance-2.5': 348, abc: 234 }
  for (const [id, hue] of Object.entries(swatches)) expect(genModelMark141(id)).toEqual({ kind: 'swatch', hue })
  expect(genModelMark141('Kling-3-pro')).toEqual({ kind: 'icon', file: 'kling.svg' })
  const roles = ['flux', 'grok-imagine-video-1.5', 'kling-o1', 'seedance-2.5-edit', 'ltx-2.5-pro']
  // The empty string at the end stands for a model that takes no files.
  expect(roles.map((id) => defaultRole134(getGenModel133(id)))).toEqual([
    'reference',
    'reference',
    'start',
    'video',
    '',
  ])
  expect([roleNoun135('reference', 1), roleNoun135('reference', 2), roleNoun135('clip', 2)]).toEqual([
    'reference',
    'References',
    'clips',
  ])
})
