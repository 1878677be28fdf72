/*
 * Drives the microphone button's toggle while a fake recognition plays the browser's part. Health
 * that denies both transcribe and gemini leads the toggle to the browser's own recognition.
 * Results given to the fake then pass into the composer and the shared dictation state, which the
 * tests read beside the notices on the page.
 */
import { expect, test, vi } from 'vitest'
import { composerField } from '#chats/writing/composer'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { toggleDictation105 } from '#voice/dictation/dictate'
import { dictation, restOfDictation } from '#voice/dictation/now'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/** What the browser's own recognition does when it is told. */
class Recognition {
  /**
   * The code under test makes its own recognition, so a test can reach it only through here.
   */
  static last: Recognition
  onresult = (_: object) => {}
  onend = () => {}
  start = vi.fn()
  /**
   * A last final result still comes between the stop and the end, and its words have to be placed
   * before the end settles the promise of whoever stopped.
   */
  stop = () => {
    this.hears(['And butter.', true])
    this.onend()
  }
  constructor() {
    Recognition.last = this
  }
  hears(...said: [string, boolean][]) {
    // Each result is a list of alternatives that also carries isFinal, and the code reads the
    // first alternative.
    this.onresult({ results: said.map(([transcript, isFinal]) => Object.assign([{ transcript }], { isFinal })) })
  }
}

test('without a speech server the browser listens, and what it hears before Send is part of the message', async () => {
  freshState()
  openPage()
  vi.stubGlobal('webkitSpeechRecognition', Recognition)
  fleet.health[RELAY65] = { ok: true, providers: { transcribe: false, gemini: false } }
  await toggleDictation105()
  const { last } = Recognition
  // Final words go to the composer, the others only to hearing. So "and bu" leaves no trace once
  // "And butter." is final.
  last.hears(['We need bread.', true], ['and bu', false])
  expect([composerField()!.value, dictation.hearing]).toEqual(['We need bread.', 'and bu'])
  // It ends by itself after a silence.
  last.onend()
  // The second start comes from onend, because dictation.stop is still set and there was no
  // trouble. The count of written results goes back to 0 there, or the first result after it would
  // be skipped.
  expect(last.start).toHaveBeenCalledTimes(2)
  expect(await restOfDictation()).toBe(true)
  expect([composerField()!.value, dictation.since]).toEqual(['We need bread. And butter.', 0])
})

test.each([
  ['', 'I could not hear that clearly'],
  ['We need bread.', 'Dictation ready'],
])('who ends a dictation in which the browser has heard “%s” is told what came of it', async (words, told) => {
  freshState()
  openPage()
  vi.stubGlobal('webkitSpeechRecognition', Recognition)
  fleet.health[RELAY65] = { ok: true, providers: { transcribe: false, gemini: false } }
  await toggleDictation105()
  const { last } = Recognition
  // Here nothing more is heard on stopping, so the notice depends on the given words alone.
  last.stop = () => last.onend()
  if (words) last.hears([words, true])
  expect(document.body.textContent).not.toContain(told)
  await toggleDictation105()
  expect(document.body.textContent).toContain(told)
})

test('without a microphone nobody is told to speak', async () => {
  freshState()
  openPage()
  vi.stubGlobal('webkitSpeechRecognition', Recognition)
  const enumerateDevices = async () => [{ kind: 'audiooutput' }]
  // A list of devices without an audioinput is enough to end the toggle before any recognition is
  // made, so since stays 0.
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { mediaDevices: { enumerateDevices } }))
  fleet.health[RELAY65] = { ok: true, providers: { transcribe: false, gemini: false } }
  await toggleDictation105()
  expect(dictation.since).toBe(0)
  expect(document.body.textContent).toContain('No microphone was found')
})
