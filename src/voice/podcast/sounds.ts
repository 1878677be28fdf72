/*
 * Keeps rendered sounds in a database on this device and hands out addresses for players. A sound
 * made here comes first; otherwise the published one on the relay is used, if it answers.
 */
import { openBox } from '#core/device-database'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { PATIENCE } from '#rules/wire/patience'
import type { Episode } from '#voice/podcast/catalogue'

/** Those that were made here. Other devices hear what is published. */
const box = openBox<{ id: string; sound: Blob }>('vexora-episodes', 'sounds')
/**
 * One object URL for each episode, made when first asked for and used again until the sound is
 * replaced or forgotten.
 */
const addresses = new Map<string, string>()

export async function keepSound({ episode_id: id }: Episode, sound: Blob): Promise<void> {
  await forgetSound(id)
  await box.put({ id, sound })
}

export async function forgetSound(id: string): Promise<void> {
  // Without revoking, the browser would hold the old sound in memory. An empty address does
  // nothing.
  URL.revokeObjectURL(addresses.get(id) ?? '')
  addresses.delete(id)
  await box.remove(id)
}

export async function soundOf({ episode_id }: Episode): Promise<Blob | null> {
  return (await box.get(episode_id))?.sound ?? null
}

/** For a player. Null where its sound is on another device, or gone. */
export async function episodeAddress(episode: Episode): Promise<string | null> {
  const { episode_id: id, audioUrl } = episode
  const sound = addresses.has(id) ? null : await soundOf(episode)
  if (sound) addresses.set(id, URL.createObjectURL(sound))
  const address = addresses.get(id)
  if (address || !audioUrl) return address ?? null
  const there = RELAY65 + audioUrl
  const head = await withTimeout(fetch(there, { method: 'HEAD' }), PATIENCE.page.speech).catch(() => null)
  return head?.ok ? there : null
}
