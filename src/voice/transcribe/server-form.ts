import { late } from '#core/late'
import { repaint } from '#core/shows'
import type { Markup } from '#kit/markup'
import { html } from '#kit/markup'
import { serverForm, serverTyped } from '#kit/server-form'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { offerDeed } from '#kit/undo'
import { probe } from '#relay/connection'
import { askModelServer } from '#relay/model-server'
import type { SpeechConnected } from '#rules/wire/model-routes'

const noServer = 'Vexora’s own server gave no answer. Try again.'
const intro =
  'Name the server that turns your speech into text, on this computer or elsewhere. whisper.cpp, Speaches and LocalAI have the right interface, and so has OpenAI.'

const view = {
  server: null as SpeechConnected | null,
  isTrying: false,
  problem: '',
  /** Somebody has come for this alone, so it stands first. */
  isSought: false,
}

/** Where nothing listens, the way to be heard lies beside the words. */
export function offerEars(words: string): void {
  offerDeed(words, 'Connect a server', openEarsForm)
}

export function openEarsForm(): void {
  view.isSought = true
  late.openSettingsScreen76?.('voiceLib')
}

export function drawEars(place: 'first' | 'among others'): Markup | null {
  if (view.isSought !== (place === 'first')) return null
  const { server, isTrying, problem } = view
  if (!server) return null
  const { from, url, name, mayChange } = server
  if (from !== 'nowhere') {
    const remove = actionRow({ title: 'Remove', icon: 'delete', press: 'forgetEars', isDanger: true })
    const rows = [textRow({ title: 'Address', value: url }), textRow({ title: 'Model', value: name })]
    return settingGroup(
      'Speech to text',
      [...rows, ...(from === 'page' && mayChange ? [remove] : [])],
      from === 'page' ? '' : 'Set where Vexora is started.',
    )
  }
  if (!mayChange) {
    const about = 'Connected on the computer that Vexora runs on'
    return settingGroup('Speech to text', [textRow({ title: 'None yet', about })])
  }
  const address = 'http://127.0.0.1:8000/v1'
  const fields = serverForm({ id: 'ears', intro, address, suggested: [], problem, isTrying, canCancel: false })
  return html`<section class="setting-group"><h2>Speech to text</h2>${fields}</section>`
}

export function leaveEars(): void {
  Object.assign(view, { isSought: false, problem: '' })
}

export async function lookForEars(): Promise<void> {
  const answer = await askModelServer('listener')
  view.server = answer?.ok ? answer : null
  repaint()
}

export async function connectEars(form: HTMLFormElement): Promise<void> {
  if (view.isTrying) return
  Object.assign(view, { isTrying: true, problem: '' })
  repaint()
  const answer = await askModelServer('listener', 'POST', serverTyped(form))
  view.isTrying = false
  await take(answer)
}

export async function forgetEars(): Promise<void> {
  await take(await askModelServer('listener', 'DELETE'))
}

/** The call and the microphone learn from the relay's health who listens. */
async function take(answer: Awaited<ReturnType<typeof askModelServer>>): Promise<void> {
  if (answer?.ok) Object.assign(view, { server: answer, problem: '' })
  else view.problem = answer?.error ?? noServer
  repaint()
  if (answer?.ok) await probe()
}
