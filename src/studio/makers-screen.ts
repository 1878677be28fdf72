import { repaint } from '#core/shows'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { serverForm, serverTyped } from '#kit/server-form'
import { actionRow, choiceRow, settingGroup, textRow } from '#kit/setting-rows'
import { askModelServer, offeredModels } from '#relay/model-server'
import type { ModelToConnect } from '#rules/wire/model-routes'
import type { ConnectedMaker } from '#rules/wire/picture-routes'
import { lookAgainForMakers, serverFor } from '#studio/makers'
import type { Surface } from '#studio/types'

const noServer = 'Vexora’s own server gave no answer. Try again.'

const kinds = {
  image: {
    title: 'Pictures',
    one: 'picture server',
    intro:
      'Name the server that makes them, on this computer or elsewhere. stable-diffusion.cpp, LocalAI and vLLM-Omni have the right interface, and so has OpenAI.',
    address: 'http://127.0.0.1:1234/v1',
  },
  video: {
    title: 'Videos',
    one: 'video server',
    intro:
      'Name the server that makes them. stable-diffusion.cpp, LocalAI and vLLM-Omni have the right interface, and so has OpenRouter.',
    address: 'http://127.0.0.1:8000/v1',
  },
} as const satisfies Record<Surface, unknown>

const fresh = () => ({
  maker: null as ConnectedMaker | null,
  offered: [] as string[],
  isTrying: false,
  isChanging: false,
  problem: '',
})
const view = { image: fresh(), video: fresh() }

export function draw(): Markup[] {
  return [part('image'), part('video')]
}

function part(kind: Surface): Markup {
  const { maker, problem, isChanging } = view[kind]
  const { title } = kinds[kind]
  if (!maker) return html`<p class="empty" role="status">${problem}</p>`
  const isThere = maker.from !== 'nowhere'
  if (!maker.mayChange && !isThere) {
    return settingGroup(title, [
      textRow({ title: 'None yet', about: 'Connected on the computer that Vexora runs on' }),
    ])!
  }
  // Most people begin with pictures.
  const isOpen = isChanging || (!isThere && kind === 'image')
  if (!isThere && !isOpen) {
    return settingGroup(title, [
      actionRow({ title: 'Connect a video server', icon: 'add', press: 'another', id: kind }),
    ])!
  }
  return html`${isThere && connected(kind, maker)}${maker.mayChange && isOpen && form(kind, isThere)}`
}

function connected(kind: Surface, { from, url, name, hasKey, mayChange }: ConnectedMaker): Markup | null {
  const { offered, isTrying, isChanging } = view[kind]
  const names = name && !offered.includes(name) ? [name, ...offered] : offered
  const isChoice = mayChange && from === 'page' && names.length > 1
  return settingGroup(
    kinds[kind].title,
    [
      isChoice
        ? choiceRow({ title: 'Model', name: kind, chosen: name || names[0]!, options: names.map((id) => [id, id]) })
        : textRow({ title: 'Model', value: name || offered[0] || 'The one that fits' }),
      textRow({ title: 'Address', value: url }),
      textRow({ title: 'Key', value: keyWords(kind, hasKey) }),
      ...(mayChange && !isChanging
        ? [actionRow({ title: 'Connect another', icon: 'add', press: 'another', id: kind })]
        : []),
      ...(from === 'page'
        ? [actionRow({ title: 'Remove', icon: 'delete', press: 'remove', id: kind, isDanger: true })]
        : []),
    ],
    isTrying ? 'Trying it…' : from === 'page' ? '' : 'Set where Vexora is started.',
  )
}

function keyWords(kind: Surface, hasKey: boolean): string {
  if (!hasKey) return 'None'
  return serverFor(kind)?.refusesKey ? 'It is refused' : 'Kept on the server'
}

function form(kind: Surface, isThere: boolean): Markup {
  const { offered, problem, isTrying, isChanging } = view[kind]
  const { title, intro, address } = kinds[kind]
  const fields = serverForm({ id: kind, intro, address, suggested: offered, problem, isTrying, canCancel: isChanging })
  return html`<section class="setting-group">${!isThere && html`<h2>${title}</h2>`}${fields}</section>`
}

export async function opened(): Promise<void> {
  await Promise.all([look('image'), look('video')])
}

export function closed(): void {
  for (const one of Object.values(view)) Object.assign(one, { isChanging: false, problem: '' })
}

async function look(kind: Surface): Promise<void> {
  const answer = await askModelServer(`makers/${kind}`)
  const maker = answer?.ok ? answer : null
  Object.assign(view[kind], { maker, problem: maker ? '' : noServer })
  repaint()
  if (!maker || maker.from === 'nowhere') return
  view[kind].offered = await offeredModels(`makers/${kind}`)
  repaint()
}

async function connect(kind: Surface, wanted: ModelToConnect): Promise<void> {
  const shown = view[kind]
  if (shown.isTrying) return
  Object.assign(shown, { isTrying: true, problem: '' })
  repaint()
  const reply = await askModelServer(`makers/${kind}`, 'POST', wanted)
  shown.isTrying = false
  if (!reply?.ok) {
    shown.problem = reply?.error ?? noServer
    if (reply?.models?.length) {
      shown.offered = reply.models
      shown.problem += ` It offers ${reply.models.slice(0, 5).join(', ')}.`
    }
    return repaint()
  }
  shown.isChanging = false
  notify20('done', `The ${kinds[kind].one} is connected.`)
  await Promise.all([look(kind), lookAgainForMakers()])
}

export const presses = {
  connect: (kind: string, form: HTMLElement) => connect(kind as Surface, serverTyped(form as HTMLFormElement)),
  another: (kind: string) => void Object.assign(view[kind as Surface], { isChanging: true, problem: '' }),
  cancel: (kind: string) => void Object.assign(view[kind as Surface], { isChanging: false, problem: '' }),
  async remove(id: string) {
    const kind = id as Surface
    const { one } = kinds[kind]
    if (!(await confirmDlg132(`Remove this ${one}?`, 'Vexora forgets its address and its key.', 'Remove'))) return
    const reply = await askModelServer(`makers/${kind}`, 'DELETE')
    if (!reply?.ok) view[kind].problem = reply?.error ?? noServer
    await Promise.all([look(kind), lookAgainForMakers()])
  },
}

export const changes = {
  image: (name: string) => connect('image', { name }),
  video: (name: string) => connect('video', { name }),
}
