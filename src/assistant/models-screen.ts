/*
 * Draws the settings screen on which a language model is connected, and tells the rest of the
 * program whether one answers. The Connection in `model` holds the state that the drawing
 * functions read: the server, the problem, and whether the address is being changed. On opening,
 * the server is looked up first and the result passed on by note. The presses and changes of the
 * connection are joined with those of the model rows.
 */
import { allThatIsWritten, customModelState } from '#assistant/custom-model'
import { modelIsThere } from '#assistant/missing-model'
import { modelChanges, modelPresses, modelRows } from '#assistant/model-rows'
import { answeringRoute, noteModel } from '#assistant/provider-settings'
import { hasProviders } from '#assistant/providers-pane'
import { late } from '#core/late'
import { Connection, connectionControls } from '#kit/connected-server'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { customConfigured85 } from '#models/own-endpoint-settings'
import type { RouteInUse } from '#models/types'
import type { ConnectedServer } from '#rules/wire/model-routes'

const model = new Connection({
  place: 'model',
  title: 'Connected',
  one: 'model',
  intro:
    'Start a model server on this computer, and Vexora finds it by itself. Or type the address of another one, as its provider names it, and your key.',
  gets: allThatIsWritten,
  address: 'https://models.example/v1',
  changed: note,
})

/** All of Vexora learns here whether somebody answers. */
function note(): void {
  // Before the first look there is no server, and nothing is reported: not knowing is not the same
  // as having none.
  if (model.server?.isThere) modelIsThere()
  else if (model.server) noteModel(false)
}

export function draw(): Markup {
  return html`${!isAlone() && modelRows()}${connection()}${settingGroup('', [...(hasProviders() ? [actionRow(providers)] : []), actionRow(makers)])}`
}

/** Whoever has no model at all is shown the one thing to do. */
function isAlone(): boolean {
  // Compared with false on purpose. While the server is still unknown this is not true, so the
  // model rows don't vanish during the search.
  return model.server?.isThere === false && !answeringRoute() && !customConfigured85()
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

/**
 * The cases go from the least known to the most: still looking, a provider that stands in, then
 * the server itself with its form or its rows.
 */
function connection(): Markup {
  const { server, problem, isChanging, isListed } = model
  // Only the list tells whether something answers at an address that nobody has set.
  const isLooking = server?.from === 'nowhere' && server.isThere && !isListed
  // A problem is shown in place of the search text, so that a failed look doesn't seem to go on
  // for ever.
  if (!server || isLooking) return html`<p class="empty" role="status">${problem || 'Looking for your model…'}</p>`
  const { mayChange, isThere } = server
  const standIn = !isThere && answeringRoute()
  if (standIn) return html`${provider(standIn)}${mayChange && isChanging ? model.form() : more(mayChange)}`
  // The form opens by itself when nothing is there and the address may be changed. Otherwise it
  // waits for isChanging. The offers below are held back while the address is being changed.
  return html`
    ${isThere && answering(server)}
    ${mayChange && (isChanging || !isThere) ? model.form() : html`<p class="field-error" role="alert">${problem}</p>`}
    ${!isThere && !mayChange && html`<p class="empty">No language model is connected yet. That is done on the computer that Vexora runs on.</p>`}
    ${!isChanging && !(isAlone() && mayChange) && more(isThere && mayChange)}`
}

/** The two ways to another model differ in where it then answers. */
function more(mayReplace: boolean): Markup | null {
  // Carries the id of the connection, since its press isn't among those defined here by name.
  const forAll = {
    title: 'For all chats',
    about: 'Takes the place of the one above',
    icon: 'add',
    press: 'another',
    id: model.id,
  } as const
  const toPick = {
    title: 'Custom model',
    about: 'With your own key, in the chats where you pick it',
    icon: 'key',
    press: 'custom',
    value: customModelState(),
    forward: true,
  } as const
  // Replacing is offered only where it is allowed. A custom model can be added in either case.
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

function answering({ from }: ConnectedServer): Markup | null {
  // Nothing runs at the usual address, but the server has keys for other services.
  if (from === 'nowhere' && model.offered.length === 0) {
    const about = 'Set up where Vexora is started.'
    return settingGroup('Connected', [textRow({ title: 'Other services answer', about })])
  }
  // While a connection is tried the note says so, unless the form is open. After that it tells
  // where the address came from.
  return settingGroup('Connected', model.rows(), model.isTrying && !model.isChanging ? 'Trying it…' : notes[from])
}

/**
 * 'nowhere' gets here only when the server offers something, because answering returns earlier for
 * an empty list.
 */
const notes: Record<ConnectedServer['from'], string> = {
  environment: 'Set where Vexora is started.',
  page: 'Connected on this page.',
  nowhere: 'Vexora has found this by itself.',
}

/**
 * note reads model.server, so it has to wait for the look.
 */
export async function opened(): Promise<void> {
  await model.look()
  note()
}

export const closed = (): void => model.leave()

const controls = connectionControls(model)

/**
 * On equal names the later entry wins, so a new press must not share its name with one that is
 * spread in above.
 */
export const presses = {
  ...modelPresses,
  ...controls.presses,
  providers: () => late.openSettingsScreen76?.('settings-providers'),
  makers: () => late.openSettingsScreen76?.('settings-makers'),
  custom: () => late.openSettingsScreen76?.('settings-custom-model'),
}

export const changes = { ...modelChanges, ...controls.changes }
