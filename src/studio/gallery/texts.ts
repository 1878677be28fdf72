/*
 * Turns the fields of a run into the short texts that tiles show. These are plain functions
 * without state of their own, except that `genTimeAgo137` reads the clock unless given a time.
 */
import { shorten } from '#rules/text'
import { clockText } from '#rules/time/durations'
import { findModel } from '#studio/find-model'
import { metaOf134 } from '#studio/model-settings'
import type { GalleryItem } from '#studio/types'

export function genShortPrompt137(prompt: string): string {
  return shorten(prompt, 48)
}

/** As it was called when it was ordered. */
export function genGalleryModelLabel137({ modelLabel, model }: Pick<GalleryItem, 'modelLabel' | 'model'>): string {
  return modelLabel || findModel(model)?.label || model || 'Image'
}

export function genFormatClock137(seconds: number): string {
  return clockText(Math.round(seconds))
}

const spans = [
  [86_400, 'd'],
  [3600, 'hr'],
  [60, 'min'],
] as const

export function genTimeAgo137(time: number, now: number = Date.now()): string {
  const seconds = Math.max(0, Math.floor((now - Math.max(0, time)) / 1000))
  // The largest span that fits wins, so `spans` must run from long to short: 7200 seconds give "2
  // hr ago", 59 give "just now". Times in the future count as 0 seconds.
  const [length, name] = spans.find(([span]) => seconds >= span) ?? []
  return length ? `${Math.floor(seconds / length)} ${name} ago` : 'just now'
}

/** What was told of it when it was ordered counts for more than what the catalogue would say today. */
export function genGalleryMetaFacts137({ meta, model, settings }: GalleryItem): string[] {
  // Blank parts are dropped, so a `meta` of mere separators falls back to the catalogue too.
  const parts = (text: string) => text.split(' · ').filter((part) => part.trim())
  return parts(meta).length > 0 ? parts(meta) : parts(metaOf134(findModel(model), settings))
}

export function genGalleryDurationBadge137({ settings }: GalleryItem): string {
  return typeof settings.duration === 'number' ? genFormatClock137(settings.duration) : ''
}
