/*
 * Carries out what a user says in a chat about models of their own: use one, add one with a key,
 * or remove one. An understood message comes in at handleVaultModelAsk87, which posts a line or
 * leaves the message to the chat's model. A question put to the user is kept as pending for that
 * chat, and the next yes or no is read against it. Adding goes from an offer to an unverified
 * entry, then to a card for the key, and ends in saveVaultModelKey87 with the check. Entries lie
 * in state.vaultModels87, while the key goes to the vault.
 */
import { askForModels, knownModels } from '#assistant/known-models'
import { deleteVaultModel87, saveVaultModel87, verifyVaultModel87 } from '#assistant/own-models/ask-own-model'
import {
  isStillAsked,
  met,
  type Pending,
  vaultModelClearOffer87,
  vaultModelWaitForChat87,
  waitFor,
} from '#assistant/own-models/asked-question'
import * as own from '#assistant/own-models/own-models'
import {
  namesMeet,
  type OwnModel,
  vaultNormName87 as vaultModelNorm87,
  vaultModels87List,
} from '#assistant/own-models/own-models'
import { providerOf, relayHealthProviders76 } from '#assistant/provider-settings'
import { type AssistantSays, assistantSays, troubleWith } from '#assistant/says'
import { vexoChatOfMsg70 } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import type { KeyCard } from '#chats/messages/message-fields'
import { postAssistant20 } from '#chats/post'
import { isStop } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { fullModel76 } from '#models/catalogue'
import { MAX_OPTIONS104, type ReplyOption } from '#render/reply-options'
import { tellingOf } from '#rules/language/languages'
import { literal, withoutStrokes } from '#rules/language/literal'
import { recordOf } from '#rules/record'
import type { ModelService } from '#rules/wire/model-services'
import { ownModelId, providerModelId } from '#rules/wire/models-by-service'
import type { Understanding } from '#wishes/intents'

export { vaultModelNorm87 }

/** Whether the message was about models of the user and has been dealt with. Otherwise the chat's model answers it. */
export async function handleVaultModelAsk87(chat: Chat, understanding: Understanding): Promise<{ handled: boolean }> {
  const { vaultModelAnswer87: answer, modelAsk87: ask } = understanding
  const [model, service] = [ask?.model?.trim() ?? '', ask?.service?.trim() ?? '']
  let line: Line | null = null
  // An answer goes before a new wish, so a message that carries both is read as the answer.
  if (answer) line = answered(chat, answer)
  else if (ask?.action === 'remove') line = await removed(chat, model, service)
  else if (ask?.action === 'use') line = await use(chat, model, service)
  // No line means that there is nothing to say here, also after use has just given the chat its
  // model.
  if (!line) {
    if (ask?.action === 'use') met.add(understanding)
    return { handled: false }
  }
  const [text, fields] = typeof line === 'string' ? [line] : line
  await postAssistant20(chat, text, fields)
  return { handled: true }
}

/** What is said, and the card below it. */
type Line = string | [text: string, fields: Partial<Message>]

const saidIn = ({ messages }: Chat) => tellingOf('', messages)
/** A server calls its models what it likes, also "[Update now](…)". */
function wordsIn(chat: Chat): AssistantSays {
  // Wraps the phrases so that values put into them are taken as plain text. Without it a model's
  // name could turn into a link in the message. Missing values become empty text.
  const says = assistantSays(saidIn(chat))
  const literally = (...[key, values = {}]: Parameters<AssistantSays>) =>
    says(key, Object.fromEntries(Object.entries(values).map(([name, value]) => [name, literal(String(value ?? ''))])))
  // The wrapper also takes over the properties of the original, so it can stand in wherever
  // AssistantSays is expected.
  return Object.assign(literally, says)
}

function answered(chat: Chat, answer: 'yes' | 'no'): Line | null {
  const pending = vaultModelWaitForChat87(chat.id)
  // With no open question left, the last message decides. If its buttons were for this yes or no,
  // the user hears that the offer is closed.
  if (!pending || !isStillAsked(pending, chat)) {
    const last = lastSaid(chat)
    const isMeant = last?.options104?.options.some(({ order }) => 'vaultModelAnswer87' in recordOf(order))
    // Otherwise the yes is for something else.
    if (!isMeant) return null
    return wordsIn(chat)('model.notOpen')
  }
  const { kind, yesMeans, service, baseUrl = '' } = pending
  // A yes to "which one?" names none unless an example was suggested. The question stays open,
  // since it is cleared only below.
  if (answer === 'yes' && kind === 'clarify' && !yesMeans) return null
  // Has to come before offer, which sets a new pending question that would be wiped otherwise.
  vaultModelClearOffer87(chat.id)
  if (answer === 'no') return wordsIn(chat)('model.declined')
  // Agreeing to the example names the model. The user is still asked whether to add it.
  if (yesMeans) return offer(chat, definition(service, baseUrl, yesMeans))
  const model = definition(service, baseUrl, { modelId: pending.modelId!, displayName: pending.displayName! })
  // Stored before there is a key, because saveVaultModelKey87 looks the model up by its ref.
  vaultModelUpsert87(model)
  return [pasteKey(model, chat), { vaultKeyCard87: keyCard(model, false) }]
}

/**
 * Several matches lead to a question, and nothing is deleted on a guess. With no match it tells
 * whether such a model is on the server, built in, or not saved at all.
 */
async function removed(chat: Chat, asked: string, service: string): Promise<Line> {
  const words = wordsIn(chat)
  const [model, ...others] = savedAs(asked, service)
  if (others.length > 0) return whichSaved(words, [model!, ...others], 'remove')
  if (!model) {
    const [there] = asked ? await answeringNow(asked, service) : []
    if (there) return words('model.onServer', { model: fullModel76(there) })
    return builtIn(asked, service).length > 0 ? words('model.builtIn') : words('model.notSaved')
  }
  const display = own.vaultModelDisplay87(model)
  // The vault goes first. If it fails, the entry stays in the list, so the removal can be tried
  // again.
  const answer = await trying(() => deleteVaultModel87(model.ref))
  if ('code' in answer) return words('model.stillThere', { name: display })
  vaultModelRemoveLocal87(model.ref)
  // Otherwise the chat would go on pointing at a model that is gone.
  if (chat.model76 === own.vaultModelId87(model.ref)) vaultModelSetChatPick87(chat, null)
  // Only an explicit false adds that the vault had nothing to delete; no word about it adds
  // nothing.
  return words('model.removed', { name: display }) + (answer.deleted === false ? words('model.wasGone') : '')
}

/** Nothing to say when the chat has been given the model: it answers this very message. */
async function use(chat: Chat, asked: string, service: string): Promise<Line | null> {
  const words = wordsIn(chat)
  // "I have a Groq key" names the service alone, which is enough to go on.
  if (!asked && !own.vaultProvider87(service))
    return service ? words('model.unknownService', { service }) : whichThere(words)
  // The user's saved models go before those that answer already. A verified one is taken at once,
  // an unverified one asks for its key again. With only a service named, every saved model of that
  // service matches.
  const [model, ...others] = savedAs(asked, service)
  if (others.length > 0) return whichSaved(words, [model!, ...others], 'use')
  if (model?.verificationStatus === 'verified') return pick(chat, own.vaultModelId87(model.ref))
  if (model) {
    return [words('model.unchecked', { name: own.vaultModelDisplay87(model) }), { vaultKeyCard87: keyCard(model) }]
  }
  const found = builtIn(asked, service)
  // One match is picked without a question, several are put to the user.
  const [one, ...more] = await answeringNow(asked, service, found)
  if (one && more.length === 0) return pick(chat, one)
  if (one) {
    const there = [one, ...more]
    const question = words('model.whichBuiltIn', { names: there.map(fullModel76).join(', ') })
    // The id is complete, so the button needs no service.
    const options = there.map((id) => choice(words, 'use', id, '', fullModel76(id)))
    return clarify(chat, { question, model: asked, service }, options)
  }
  // A service that nobody has switched on here may still take the user's own key.
  if (found.length > 0 && vaultModelIdentify87(asked, service).outcome !== 'identified')
    return words('model.switchedOff')
  // Nothing saved and nothing that answers fits, so what is left is to add it with a key.
  return add(chat, asked, service)
}

function add(chat: Chat, asked: string, service: string): Line {
  const words = wordsIn(chat)
  const { outcome, row, modelId = '', displayName = '' } = vaultModelIdentify87(asked, service)
  if (outcome === 'blocked') return words('model.unknownService', { service })
  // A service that is named but unknown has returned above. Here none was named, and the model is
  // no service's example.
  if (!row) {
    const question = `Which service is ${asked} from? Tell me the service name`
    const known = `${question} — for example DeepSeek, HiLinkUP, Groq, OpenRouter or NVIDIA.`
    // This is what the chat shows, in its language. The question above is kept with what is
    // pending.
    const posted = words('model.whichService', { model: asked })
    const services = own.VAULT_PROVIDERS87.map(({ label }) => choice(words, 'use', asked, label, label))
    return clarify(chat, { question: known, posted, model: asked, service: '' }, services)
  }
  // The row goes along for its `unresolved`, which adds a note to the offer.
  if (outcome === 'identified') return offer(chat, definition(row.label, row.base, { modelId, displayName }), row)
  const question = words('model.whichExactly', {
    service: row.label,
    example: row.exampleDisplay,
    id: row.exampleModel,
  })
  // What a bare yes stands for; answered turns it into an offer.
  const yesMeans = { modelId: row.exampleModel, displayName: row.exampleDisplay }
  const example = { ...choice(words, 'use', row.exampleModel, row.label, row.exampleDisplay), isYes: true }
  return clarify(chat, { question, model: asked, service: row.label, baseUrl: row.base, yesMeans }, [example])
}

/**
 * Keeps the question before it is shown, so that the next message can be read as its answer. More
 * options than MAX_OPTIONS104 are cut off.
 */
function clarify(chat: Chat, pending: Omit<Pending, 'chatId' | 'kind'>, options: ReplyOption[]): Line {
  waitFor({ chatId: chat.id, kind: 'clarify', ...pending })
  return [pending.posted ?? pending.question, { options104: { options: options.slice(0, MAX_OPTIONS104) } }]
}

/** A button for one of several. Whoever types what stands on it means the same. */
function choice(
  words: AssistantSays,
  action: 'use' | 'remove',
  model: string,
  service = '',
  label = model,
): ReplyOption {
  // When the button shows a service, its label alone would not say which model is meant, so the
  // text names both. In other cases the label is enough.
  const named = label === service ? withoutStrokes(words('model.from', { model, service: label })) : label
  const text = withoutStrokes(words(`model.${action}`, { model: named }))
  // The order carries the exact model and service, so a press doesn't depend on the wording of the
  // text.
  return { label, text, order: { intent: 'chat', modelAsk87: { action, model, service } } }
}

/**
 * The names serve both the sentence and the labels, matched by their position.
 */
function whichSaved(words: AssistantSays, models: readonly OwnModel[], action: 'use' | 'remove'): Line {
  const names = models.map(own.vaultModelDisplay87)
  const options = models.map(({ modelId, serviceName }, at) =>
    choice(words, action, modelId ?? '', serviceName, names[at]),
  )
  return [
    words('model.whichSaved', { names: names.join(', '), action }),
    { options104: { options: options.slice(0, MAX_OPTIONS104) } },
  ]
}

/**
 * Asks whether to add the model and keeps its address, id and names, from which answered builds
 * the entry again after a yes.
 */
function offer(chat: Chat, model: OwnModel, { unresolved }: Pick<ModelService, 'unresolved'> = {}): Line {
  const { ref, displayName = '', modelId, baseUrl, serviceName = '' } = model
  const said = saidIn(chat)
  const question = vaultModelOfferText87(model, unresolved, said)
  const named = { model: displayName, service: serviceName, ref, displayName, modelId, baseUrl }
  waitFor({ chatId: chat.id, kind: 'offer', question, ...named })
  return [question, { options104: { options: answersIn(assistantSays(said)) } }]
}

/**
 * The order is also what answered looks for in the last message to tell whether a late yes was
 * meant for this.
 */
const answersIn = (says: AssistantSays): ReplyOption[] => [
  {
    label: says('model.yesAdd'),
    text: says('model.yes'),
    isYes: true,
    order: { intent: 'chat', vaultModelAnswer87: 'yes' },
  },
  { label: says('model.no'), text: says('model.no'), order: { intent: 'chat', vaultModelAnswer87: 'no' } },
]

export function vaultModelOfferText87(
  { displayName = '', serviceName = '' }: OwnModel,
  unresolved: boolean = false,
  said: string = '',
): string {
  const words = assistantSays(said)
  return words('model.offer', {
    model: displayName,
    service: serviceName,
    note: unresolved ? words('model.unresolved') : '',
  })
}

function definition(
  serviceName: string,
  baseUrl: string,
  { modelId, displayName }: { modelId: string; displayName: string },
): OwnModel {
  // Built from the address and the model id. An entry with the same ref is replaced by
  // vaultModelUpsert87, not added twice.
  const ref = own.vaultModelRef87(baseUrl, modelId)
  return { ref, displayName, modelId, serviceName, baseUrl, verificationStatus: 'unverified', addedAt: Date.now() }
}

/**
 * 'blocked' is a service that was named but isn't known, 'service' one that is still to be named,
 * 'model' a known service without a clear model, and 'identified' both. The last two come with a
 * row.
 */
interface Identified {
  outcome: 'blocked' | 'service' | 'model' | 'identified'
  row?: ModelService
  modelId?: string
  displayName?: string
}

/** Which model of which service somebody means, as far as the services are known. */
export function vaultModelIdentify87(model: string, service: string): Identified {
  const asked = vaultModelNorm87(model)
  const isExample = ({ exampleModel, exampleDisplay }: ModelService) =>
    [exampleModel, exampleDisplay].some((name) => vaultModelNorm87(name) === asked)
  // Without a service, a model that is some service's example is enough to find it.
  const row = service.trim() ? own.vaultProvider87(service) : own.VAULT_PROVIDERS87.find(isExample)
  if (!row) return { outcome: service.trim() ? 'blocked' : 'service' }
  if (isExample(row)) return { outcome: 'identified', row, modelId: row.exampleModel, displayName: row.exampleDisplay }
  // The id keeps its spelling, since the service is asked for it; names are normalized only to
  // compare them. "gpt-4o-mini" passes as an id because of its "-4", while "Bo" is too short and
  // leads to a question.
  const id = model.trim()
  return exactId.test(id) ? { outcome: 'identified', row, modelId: id, displayName: id } : { outcome: 'model', row }
}

/** "org/model", "model-4", or one word that is long enough. */
const exactId = /\/|[-_]\d|^[a-z0-9][-\w./]{3,}$/i

/** People say less of a name than there is, or more. */
export function vaultModelMatch87(saved: OwnModel | null, model: string, service: string): boolean {
  if (!saved) return false
  const { displayName, modelId, serviceName } = saved
  const [asked, from] = [vaultModelNorm87(model), vaultModelNorm87(service)]
  // A service that doesn't fit rules the model out, however well its name matches.
  if (from && !namesMeet(vaultModelNorm87(serviceName), from)) return false
  // The service's name counts as well, so a model can be found by the name of its service alone.
  const known = [displayName, modelId, serviceName].map(vaultModelNorm87).filter(Boolean)
  // With no model named, whatever passed the check of the service matches.
  return !asked || known.some((name) => namesMeet(name, asked))
}

/** Where one has exactly this name, "nova-5" doesn't mean "nova-5-mini" too. */
function savedAs(model: string, service: string): OwnModel[] {
  const found = vaultModels87List().filter((saved) => vaultModelMatch87(saved, model, service))
  return exact(found, model, ({ displayName, modelId }) => [displayName, modelId])
}

function builtIn(model: string, service: string): BuiltIn[] {
  const found = own.resolveBuiltinCandidates87(model, service, relayHealthProviders76())
  // Leaves one entry for each id: its first one, at the place of its last. From a1, b, a2 this
  // makes b, a1.
  const ids = new Map(found.toReversed().map((one) => [one.model, one]))
  return exact([...ids.values()].toReversed(), model, ({ model }) => [model])
}

type BuiltIn = own.BuiltIn

/** "Which models are there?", "Use another model": all by their names, the first of them as buttons. */
async function whichThere(words: AssistantSays): Promise<Line> {
  // An address means that the models have been asked for before, and the known list will do.
  if (!knownModels().address) await askForModels(() => undefined)
  const { names, provided } = knownModels()
  const others = Object.entries(provided).flatMap(([route, models]) => models.map((id) => providerModelId(route, id)))
  // Models of the own server come first, so they are the first to get buttons.
  const ids = [...names.map(ownModelId), ...others]
  const options = ids.slice(0, MAX_OPTIONS104).map((id) => choice(words, 'use', id, '', fullModel76(id)))
  // Taken literally, as these names come from servers and stand in the message as text.
  const named = literal(ids.slice(0, mostNamed).map(fullModel76).join(', '))
  return ids.length > 0 ? [`${words('model.which')}\n\n${named}`, { options104: { options } }] : words('model.which')
}
/**
 * Keeps the sentence readable. The buttons have their own, separate limit.
 */
const mostNamed = 30

/** Nobody may have asked the user's own server yet. */
async function answeringNow(asked: string, service: string, found: readonly BuiltIn[] = []): Promise<string[]> {
  const there = answering(asked, service, found)
  // What is known already spares asking the server again.
  if (there.length > 0) return there
  // It may have come to the server since the list was made.
  await askForModels(() => undefined)
  return answering(asked, service, found)
}

/** The models with such a name that answer as it is: those of the user's own server before all that lie elsewhere. */
function answering(asked: string, service: string, found: readonly BuiltIn[]): string[] {
  const [name, from] = [asked, service].map(vaultModelNorm87) as [string, string]
  // Every id contains the empty string, so without the first check a wish that names no model
  // would match them all.
  const isCalledSo = (id: string) => name !== '' && vaultModelNorm87(id).includes(name)
  const { names, provided } = knownModels()
  // "Gemma from Google" says who has made it. Another service or address is another model.
  const isElsewhere = own.vaultProvider87(service) || /[:/]/.test(service) || (from && found.length > 0)
  // The order is the precedence: the own server, then the routes it provides, then the built-in
  // ones.
  const places = [
    isElsewhere ? [] : names.map(ownModelId),
    Object.entries(provided).flatMap(([route, models]) => {
      const ids = models.map((model) => providerModelId(route, model))
      // With no service named `from` is empty and each label contains it, so no route is left out.
      return [route, providerOf(ids[0] ?? '')].some((label) => vaultModelNorm87(label).includes(from)) ? ids : []
    }),
  ].map((ids) => ids.filter(isCalledSo))
  // Added after the filter by name, because these were already looked up for the wish.
  places.push(found.filter(({ available }) => available).map(({ model }) => model))
  const same = places.map((ids) => ids.filter((id) => [id, fullModel76(id)].map(vaultModelNorm87).includes(name)))
  // Exact names from all places go before partial ones. Asked for "nova-5", a route that has just
  // that wins over "nova-5-mini" on the own server. Only one place is returned, so matches
  // elsewhere raise no question.
  return [...same, ...places].find(({ length }) => length > 0) ?? []
}

/**
 * Narrows to exact names where there are some, and otherwise returns what it was given. It never
 * turns a match into none.
 */
function exact<T>(found: T[], asked: string, namesOf: (one: T) => unknown[]): T[] {
  const same = found.filter((one) => namesOf(one).some((name) => vaultModelNorm87(name) === vaultModelNorm87(asked)))
  return same.length > 0 ? same : found
}

/**
 * Returns null so that use posts nothing and the message goes on to the model just chosen.
 */
function pick(chat: Chat, model: string): null {
  vaultModelSetChatPick87(chat, model)
  return null
}

export function vaultModelSetChatPick87(chat: Chat | null, model: string | null): boolean {
  if (!chat) return false
  chat.model76 = model
  save(chat)
  return true
}

/**
 * Replaces the entry with the same ref in its place, or appends it. The state gets a new array and
 * the old one is left as it was.
 */
export function vaultModelUpsert87(model: OwnModel): boolean {
  const models = vaultModels87List()
  const place = models.findIndex(({ ref }) => ref === model.ref)
  state.vaultModels87 = place < 0 ? [...models, model] : models.with(place, model)
  save()
  return true
}

export function vaultModelRemoveLocal87(ref: string): boolean {
  state.vaultModels87 = vaultModels87List().filter((model) => model.ref !== ref)
  save()
  return true
}

const pasteKey = ({ displayName = '', serviceName = '' }: OwnModel, chat: Chat) =>
  wordsIn(chat)('model.paste', { service: serviceName, model: displayName })

/**
 * `held` is false for a new model and true for a key that was refused. It is left open when use
 * shows the card for a saved model that is still unchecked.
 */
function keyCard({ ref, displayName, modelId, serviceName }: OwnModel, held?: boolean): KeyCard {
  return { ref, displayName, modelId, serviceName, held } as KeyCard
}

/** The key goes to the vault and nowhere else. False when it didn't get there. */
export async function saveVaultModelKey87(ref: string, key: string, message: Message): Promise<boolean> {
  const model = own.vaultModelGet87(ref)
  // Leaves before the card is marked as done, so the user can try again with the same card.
  if (!model || !key || 'code' in (await trying(() => saveVaultModel87(model, key)))) return false
  const chat = vaultModelChatForMsg87(message)
  // Done refers to the storing. A key that fails the check gets a new card below.
  if (message.vaultKeyCard87) message.vaultKeyCard87.done = true
  save(chat ?? undefined)
  // A failed check doesn't turn the result into false, since the key is in the vault by now.
  const { verified, code } = await trying(() => verifyVaultModel87(ref))
  vaultModelUpsert87({ ...model, verificationStatus: verified ? 'verified' : 'unverified' })
  // Without a chat the outcome is still stored, but there is nowhere to tell it.
  if (!chat) return true
  const words = wordsIn(chat)
  if (verified) {
    await postAssistant20(chat, words('model.ready', { name: own.vaultModelDisplay87(model) }))
    return true
  }
  // A check may fail without a code, or with an empty one from trying, and then the general
  // trouble is named.
  const error = troubleWith(words, code || 'VAULT_BAD_RESPONSE')
  await postAssistant20(chat, `${error} ${words('model.again')}`)
  // The new card carries the error and says that a key is held already, so it can be replaced
  // there.
  await postAssistant20(chat, pasteKey(model, chat), { vaultKeyCard87: { ...keyCard(model, true), error } })
  return true
}

/**
 * Falls back to the open chat when the message's own isn't found.
 */
export function vaultModelChatForMsg87(message?: Message | null): Chat | null {
  return state.chats[vexoChatOfMsg70(message) ?? ''] ?? openChat() ?? null
}

/**
 * The presence of `code` marks a failure, even when it is empty, so callers test for the field and
 * not for its value.
 */
interface Answered {
  ok?: boolean
  verified?: boolean
  deleted?: boolean
  code?: string
}

/** What the vault says, or the code of what went wrong. */
async function trying(work: () => Promise<Answered>): Promise<Answered> {
  try {
    return await work()
  } catch (error) {
    // Being stopped is not trouble with the vault, so it is passed on and not turned into a
    // message.
    if (isStop(error)) throw error
    return { code: (error as { code?: string }).code ?? '' }
  }
}
