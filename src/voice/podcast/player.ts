/*
 * Looks up an episode's sound and swaps the pressed button for a playing audio element. Without an
 * address it shows a notice and leaves the button.
 */
import { notify20 } from '#kit/notices'
import { episodeAddress } from '#voice/podcast/sounds'
import { podcastFindEpisode117 } from '#voice/podcast/speak-episode'
import { ttsStop20 } from '#voice/read-aloud/reading'

/** Puts a player in the place of the button that was pressed. */
export async function hearEpisode(id: string, button: HTMLElement): Promise<void> {
  const { episode } = podcastFindEpisode117(id) ?? {}
  const address = episode ? await episodeAddress(episode) : null
  if (!address)
    return void notify20('fail', 'Its sound is no longer here — render the episode again under Settings → Podcasts.')
  ttsStop20()
  const player = new Audio(address)
  player.controls = true
  button.replaceWith(player)
  // A refused start is swallowed: the player stands there with its controls.
  await player.play().catch(() => undefined)
}
