/*
 * Plays the newest episode that has sound through the player of a live call, then gives the turn
 * back to the user. A flag in the call state tells whether one plays, and an abort signal drops
 * the player's listeners and calls off a start that still waits for its address. The end, a
 * failure and a second request all lead to the same resuming step, which stops the episode before
 * it listens again and sends what was held.
 */
import { state } from '#core/state'
import { callSound } from '#voice/call/player'
import { call, isActive, isHandsFree, isLive43, notify43, setState43 } from '#voice/call/state'
import { endReply, sendHeld, startListening43, stopListening43 } from '#voice/call/talk'
import { type Episode, hasSound, playEpisodeDuringCall117 } from '#voice/podcast/catalogue'
import { episodeAddress } from '#voice/podcast/sounds'

/** Of those that can be heard, the newest. */
export function latestReadyEpisode117(): Episode | null {
  const ready = state.podcastCatalog117.series.flatMap(({ episodes }) => episodes).filter(hasSound)
  return ready.reduce<Episode | null>((best, one) => (!best || one.createdAt >= best.createdAt ? one : best), null)
}

let listening: AbortController | undefined

/** Plays the newest episode, or ends the one that plays. What is said meanwhile waits until it is over. */
export async function playEpisodeInCall117(): Promise<unknown> {
  if (call.episodePlaying117) return resumeAfterEpisode117()
  const episode = latestReadyEpisode117()
  const found = playEpisodeDuringCall117(episode, isLive43())
  if (!found.ok) return notify43(found.error)
  endReply()
  stopListening43()
  call.episodePlaying117 = true
  setState43('connected', 'Connected')
  const { player } = callSound()
  listening = new AbortController()
  const { signal } = listening
  const fail = () => {
    // One failure can arrive twice, as an error event and as a rejected play(). The first aborts
    // the signal, so only one notice appears.
    if (signal.aborted) return
    resumeAfterEpisode117()
    notify43('The episode stopped — the audio could not be played.')
  }
  player.addEventListener('ended', resumeAfterEpisode117, { signal })
  player.addEventListener('error', fail, { signal })
  const address = await episodeAddress(episode!)
  // The episode may have been stopped during the wait; going on would start sound that nobody
  // expects any more.
  if (signal.aborted) return
  if (!address) return fail()
  player.src = address
  player.playbackRate = 1
  player.play().catch(fail)
}

export function resumeAfterEpisode117(): void {
  stopEpisode()
  if (isActive() && isHandsFree()) void startListening43()
  sendHeld()
}

export function stopEpisode(): void {
  // With no episode playing, the call's player must not be paused, as it may be in other use.
  if (!call.episodePlaying117) return
  call.episodePlaying117 = false
  listening?.abort()
  callSound().player.pause()
}
