/*
 * Runs the bar that is shown during reading aloud: its button, its seek line and its progress
 * ring. Showing the bar wires it, sets it to the start and then uncovers it; afterwards the reader
 * reports progress from 0 to 1, and the bar hands clicks and seeks back through the acts.
 */
import { byId, findId } from '#kit/page'
import { setSlider } from '#kit/slider'
import { ttsStop20 } from '#voice/read-aloud/reading'

/** Of the seek line. */
const steps = 1000
/** Around the ring. */
const around = 97.4

/** What the bar does; the place is told from 0 to 1. */
export interface PlayerActs {
  toggle(): void
  seek(place: number): void
}

export function wireTtsPlayer20({ toggle, seek }: PlayerActs): void {
  const bar = findId('ttsPlayerBar20')
  // The mark lives on the element, so a bar is wired once and keeps the acts it got first. Acts
  // given later are ignored, so they must look up the current reading themselves when called.
  if (!bar || bar.dataset.wired20) return
  bar.dataset.wired20 = '1'
  byId('ttsPlayerPlay20').addEventListener('click', toggle)
  byId('ttsPlayerClose20').addEventListener('click', ttsStop20)
  const line = byId<HTMLInputElement>('ttsPlayerSeek20')
  // A change comes when the user lets go of the line, not at each step of the drag; 250 of 1000
  // seeks to 0.25.
  line.addEventListener('change', () => seek(Number(line.value) / steps))
}

export function ttsShowPlayer20(acts: PlayerActs): void {
  wireTtsPlayer20(acts)
  ttsUpdatePlayer20(0)
  ttsPlayerSetButton20(true)
  findId('ttsPlayerBar20')?.classList.remove('hidden')
}

export function ttsPlayerSetButton20(isPlaying: boolean): void {
  const button = findId('ttsPlayerPlay20')
  if (!button) return
  const word = isPlaying ? 'Pause' : 'Resume'
  button.textContent = isPlaying ? 'Ⅱ' : '▶'
  button.title = word
  button.ariaLabel = `${word} read-aloud`
}

export function ttsUpdatePlayer20(progress: number): void {
  // NaN counts as 0, and what lies outside 0 to 1 is brought to the nearer end.
  const shown = Math.max(0, Math.min(1, progress || 0))
  const seek = findId<HTMLInputElement>('ttsPlayerSeek20')
  // It is the user's while they hold it.
  if (seek && !seek.matches(':active')) setSlider(seek, Math.round(shown * steps))
  // The offset is the part of the ring still empty: at 0.25 it is 73.05, at 1 it is 0.
  findId('ttsPlayerRingFill20')?.style.setProperty('stroke-dashoffset', String((1 - shown) * around))
}
