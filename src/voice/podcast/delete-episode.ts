/*
 * Removes an episode and its stored sound, while the undo callback holds on to both.
 */
import { offerUndo } from '#kit/undo'
import { inQuotes } from '#rules/text'
import { forgetSound, keepSound, soundOf } from '#voice/podcast/sounds'
import { podcastFindEpisode117 } from '#voice/podcast/speak-episode'
import { removeEpisode } from '#voice/podcast/write-episode'

/** Undo brings it back with its sound. */
export async function deleteEpisode(id: string): Promise<void> {
  const { episode } = podcastFindEpisode117(id)!
  // Read before anything is removed, because undo could not get the sound back later.
  const sound = await soundOf(episode)
  const putBack = removeEpisode(id)
  offerUndo(`${inQuotes(episode.title)} deleted`, async () => {
    if (sound) await keepSound(episode, sound)
    putBack()
  })
  await forgetSound(id)
}
