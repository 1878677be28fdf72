import { customModelState } from '#assistant/custom-model'
import { modelIsThere } from '#assistant/missing-model'
import { modelChanges, modelPresses, modelRows } from '#assistant/model-rows'
import { hasProviders } from '#assistant/providers-pane'
import { answeringRoute, noteModel } from '#assistant/routes/config'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { serverForm, serverTyped } from '#kit/server-form'
import { actionRow, choiceRow, settingGroup, textRow } from '#kit/setting-rows'
import { customConfigured85 } from '#models/custom'
import type { RouteInUse } from '#models/types'
import { askModelServer, offeredModels } from '#relay/model-server'
import type { ConnectedModel, ModelToConnect } from '#rules/wire/model-routes'

const noServer = 'Vexora’s own server gave no answer. Try again.'

const view = {
  model: null as ConnectedModel | null,
  /** By the connected server. */
  offered: [] as string[],
  /** By the one that has just refused a name. */
  suggested: [] as string[],
  isConnecting: false,
  isTrying: false,
  problem: '',
}

export function draw(): Markup {
  return html`${!isAlone() && modelRows()}${connection()}${settingGroup('', [...(hasProviders() ? [actionRow(providers)] : []), actionRow(makers)])}`
}

/** Whoever has no model at all is shown the one thing to do. */
function isAlone(): boolean {
  return view.model?.isThere === false && !answeringRoute() && !customConfigured85()
}

const providers = {
  title: 'Providers',
  about: 'What the keys of the server are used for',
  icon: 'model',
  press: 'providers',
  forward: true,
} as const

const makers = {
  title: 'Pictures and videos',
  about: 'The servers that make them',
  icon: 'image',
  press: 'makers',
  forward: true,
} as const

function connection(): Markup {
  const { model, problem } = view
  if (!model) return html`<p class="empty" role="status">${problem || 'Looking for your model…'}</p>`
  const standIn = model.isThere === false && answeringRoute()
  if (standIn) return html`${provider(standIn)}${model.mayChange && view.isConnecting ? form() : more(model.mayChange)}`
  const isThere = model.isThere !== false
  return html`
    ${isThere && (model.from === 'nowhere' && view.offered.length === 0 ? elsewhere() : answering(model))}
    ${model.mayChange && (view.isConnecting || !isThere) ? form() : problemLine()}
    ${!isThere && !model.mayChange && html`<p class="empty">No language model is connected yet. That is done on the computer that Vexora runs on.</p>`}
    ${!view.isConnecting && !(isAlone() && model.mayChange) && more(isThere && model.mayChange)}`
}

/** The two ways to another model differ in where it then answers. */
function more(mayReplace: boolean): Markup | null {
  const forAll = {
    title: 'For all chats',
    about: 'Takes the place of the one above',
    icon: 'add',
    press: 'another',
  } as const
  const toPick = {
    title: 'Custom model',
    about: 'With your own key, in the chats where you pick it',
    icon: 'key',
    press: 'custom',
    value: customModelState(),
    forward: true,
  } as const
  return settingGroup(isAlone() ? 'Or bring your own' : 'Connect another', [
    ...(mayReplace ? [actionRow(forAll)] : []),
    actionRow(toPick),
  ])
}

/** No model server is there, but the key of a provider. */
function provider({ displayName }: RouteInUse): Markup | null {
  const about = 'With the key that is set where Vexora is started'
  return settingGroup('Connected', [textRow({ title: `${displayName} answers`, about })])
}

/** Nothing runs at the usual address, but the server has keys for other services. */
function elsewhere(): Markup | null {
  const note = 'Set up where Vexora is started.'
  return settingGroup('Connected', [textRow({ title: 'Other services answer', about: note })])
}

function answering({ from, url, name, hasKey, mayChange }: ConnectedModel): Markup | null {
  const { offered } = view
  const names = name && !offered.includes(name) ? [name, ...offered] : offered
  const isChoice = mayChange && names.length > 1
  const shown = name || offered[0] || 'The first that is offered'
  const remove = () => actionRow({ title: 'Remove this model', icon: 'delete', press: 'remove', isDanger: true })
  return settingGroup(
    'Connected',
    [
      isChoice
        ? choiceRow({ title: 'Model', name: 'model', chosen: shown, options: names.map((id) => [id, id]) })
        : textRow({ title: 'Model', value: shown }),
      textRow({ title: 'Address', value: url }),
      textRow({ title: 'Key', value: hasKey ? 'Kept on the server' : 'None' }),
      ...(mayChange && from === 'page' ? [remove()] : []),
    ],
    view.isTrying && !view.isConnecting ? 'Trying it…' : notes[from],
  )
}

const notes: Record<ConnectedModel['from'], string> = {
  environment: 'Set as MODEL_URL where Vexora is started. It is changed there.',
  page: 'Connected on this page.',
  nowhere: 'Vexora has found this by itself.',
}

function form(): Markup {
  const { isTrying, suggested, problem, isConnecting: canCancel } = view
  const intro =
    'Start a model server on this computer, and Vexora finds it by itself. Or name any other that has the chat-completions interface.'
  return serverForm({ intro, address: 'https://models.example/v1', suggested, problem, isTrying, canCancel })
}

function problemLine(): Markup {
  return html`<p class="field-error" role="alert">${view.problem}</p>`
}

export async function opened(): Promise<void> {
  const model = await askModelServer('model')
  view.problem = model?.ok ? '' : noServer
  if (model?.ok) await show(model)
  else repaint()
}

export function closed(): void {
  Object.assign(view, { isConnecting: false, problem: '' })
}

/** What is known shows at once; the list of models comes when their server has answered. */
async function show(model: ConnectedModel): Promise<void> {
  if (model.isThere !== false) modelIsThere()
  else noteModel(false)
  // Only the list tells whether something answers at an address that nobody has set.
  if (model.from !== 'nowhere') {
    view.model = model
    repaint()
  }
  const offered = model.isThere === false ? [] : await offeredModels('model')
  Object.assign(view, { model, offered })
  repaint()
}

/** The server tries the model first, so a success means that it answers. */
async function connect(wanted: ModelToConnect): Promise<void> {
  if (view.isTrying) return
  Object.assign(view, { isTrying: true, problem: '' })
  repaint()
  const reply = await askModelServer('model', 'POST', wanted)
  view.isTrying = false
  if (!reply?.ok) {
    view.problem = reply?.error ?? noServer
    view.suggested = reply?.models ?? []
    if (reply?.models?.length) view.problem += ` It offers ${reply.models.slice(0, 5).join(', ')}.`
    return
  }
  view.isConnecting = false
  notify20('done', 'The model is connected.')
  await show(reply)
}

export const presses = {
  ...modelPresses,
  connect: (_: string, form: HTMLElement) => connect(serverTyped(form as HTMLFormElement)),
  another: () => void Object.assign(view, { isConnecting: true, problem: '' }),
  providers: () => late.openSettingsScreen76?.('settings-providers'),
  makers: () => late.openSettingsScreen76?.('settings-makers'),
  custom: () => late.openSettingsScreen76?.('settings-custom-model'),
  cancel: () => void Object.assign(view, { isConnecting: false, problem: '' }),
  async remove() {
    if (!(await confirmDlg132('Remove this model?', 'Vexora forgets its address and its key.', 'Remove'))) return
    const reply = await askModelServer('model', 'DELETE')
    view.offered = []
    if (reply?.ok) await opened()
    else view.problem = reply?.error ?? noServer
  },
}

export const changes = { ...modelChanges, model: (name: string) => connect({ name }) }
