import { late } from '#core/late'
import { Connection, connectionControls } from '#kit/connected-server'
import type { Markup } from '#kit/markup'
import { offerDeed } from '#kit/undo'
import { probe } from '#relay/connection'

const ears = new Connection({
  place: 'listener',
  title: 'Speech to text',
  one: 'speech server',
  intro:
    'Name the server that turns your speech into text, on this computer or elsewhere. whisper.cpp, Speaches and LocalAI have the right interface, and so has OpenAI.',
  gets: 'all that you say to Vexora',
  address: 'http://127.0.0.1:8000/v1',
  usualModel: 'whisper-1',
  // The call and the microphone learn from the relay's health who listens.
  async changed() {
    await probe()
    ;(await import('#files/read-files')).hearAgain()
  },
})

/** Somebody has come for this alone, so it stands first. */
let isSought = false

/** Where nothing listens, the way to be heard lies beside the words. */
export function offerEars(words: string): void {
  offerDeed(words, 'Connect a server', openEarsForm)
}

export function openEarsForm(): void {
  isSought = true
  late.openSettingsScreen76?.('voiceLib')
}

export function drawEars(place: 'first' | 'among others'): Markup | null {
  return ears.server && isSought === (place === 'first') ? ears.draw() : null
}

export function leaveEars(): void {
  isSought = false
  ears.leave()
}

export const lookForEars = (): Promise<void> => ears.look()
export const earsControls = connectionControls(ears)
