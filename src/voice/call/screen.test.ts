/*
 * Checks that a call started before there is a chat shows its status in the stored device
 * language, German here, and no English on the button below.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeDeviceText } from '#core/device-store'
import { late } from '#core/late'
import { state } from '#core/state'
import { endCall43 } from '#voice/call/call'
import { startCall } from '#voice/call/screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

// Stands in for real sound, so that no AudioContext is needed.
vi.mock('#voice/call/player', () => ({
  callSound: () => ({ player: { play: async () => {}, pause() {} } }),
  wakeSound() {},
  restSound() {},
}))

test('a call before the first word is in the language of its user', async () => {
  vi.stubGlobal('isSecureContext', true)
  Element.prototype.scrollTo = () => {}
  freshState()
  openPage()
  late.Transcribe117 = { preflightTranscribe117: async () => null } as never
  writeDeviceText('vexora-voice-lang20', 'de-DE')
  // Hangs up even when an expectation fails, since the call's state belongs to its module.
  onTestFinished(endCall43)
  expect(state.currentChatId).toBeNull()
  await startCall()
  await vi.waitFor(() => expect(document.getElementById('voiceStatus43')!.textContent).toMatch(/Schreib|Verb/))
  expect(document.querySelector('.call-next')!.textContent).not.toMatch(/Try again|Connect/)
})
