/*
 * Builds the settings screen on which the servers for pictures and videos are connected. Two
 * `Connection` objects hold the texts and do the work; the exported functions draw them, start
 * them on opening and leave them on closing. After a change both call `lookAgainForMakers`, which
 * asks at once and doesn't wait for the half minute to pass.
 */
import { Connection, connectionControls } from '#kit/connected-server'
import { html, type Markup } from '#kit/markup'
import { lookAgainForMakers, serverFor } from '#studio/makers'
import type { Surface } from '#studio/types'

/**
 * While the server isn't known yet, this gives the ordinary words and not the refusal.
 */
const keyWords = (kind: Surface) => (serverFor(kind)?.refusesKey ? 'It is refused' : 'Kept on the server')

const pictures = new Connection({
  place: 'makers/image',
  title: 'Pictures',
  one: 'picture server',
  intro:
    'Name the server that makes them, on this computer or elsewhere. stable-diffusion.cpp, LocalAI and vLLM-Omni have the right interface, and so has OpenAI.',
  gets: 'the words and photos that you want pictures of',
  address: 'http://127.0.0.1:1234/v1',
  // A function, because whether the key is refused is only learned after the relay has answered,
  // long after this object was made.
  keyWords: () => keyWords('image'),
  changed: lookAgainForMakers,
})

const videos = new Connection({
  place: 'makers/video',
  title: 'Videos',
  one: 'video server',
  intro:
    'Name the server that makes them. stable-diffusion.cpp, LocalAI and vLLM-Omni have the right interface, and so has OpenRouter.',
  gets: 'the words and photos that you want videos of',
  address: 'http://127.0.0.1:8000/v1',
  keyWords: () => keyWords('video'),
  changed: lookAgainForMakers,
  // Most people begin with pictures.
  isSecond: true,
})

export function draw(): Markup {
  return html`${pictures.draw()}${videos.draw()}`
}

export async function opened(): Promise<void> {
  // Both look at the same time, so a slow picture server doesn't hold up the one for videos.
  await Promise.all([pictures.look(), videos.look()])
}

export function closed(): void {
  for (const one of [pictures, videos]) one.leave()
}

export const { presses, changes } = connectionControls(pictures, videos)
