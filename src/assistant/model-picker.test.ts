/*
 * Tries the model picker on a fresh page and state, with `fetch` replaced, so that the lists, the
 * sheets and the chat work together as in the app. `relaySays` sets which services the relay
 * reports, and `offered` sets the models on the user's own server. A test changes these, opens the
 * sheet, presses something and then looks at the chat, the state or the text on the page. Later
 * groups choose a model through a message instead, and check what is noted when another model has
 * answered.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { answererOf, chatModelLine, chooseModel, syncModelChip76 } from '#assistant/chat-model'
import { forgetKnownModels } from '#assistant/known-models'
import { openModelPicker76, openRegenPicker156 } from '#assistant/model-picker'
import { modelChanges } from '#assistant/model-rows'
import { handleVaultModelAsk87 } from '#assistant/own-models/add-by-talking'
import { savePresets159 } from '#assistant/presets'
import { watchForStandIn } from '#assistant/stand-in'
import { setNotifyModel190 } from '#assistant/watched-models'
import { wishes } from '#assistant/wishes'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { openChat, state } from '#core/state'
import { closeLayers } from '#kit/layers'
import { effectiveModel85 } from '#models/ways'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import { addChat } from '#turn/first-chat'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

/**
 * With only these two on, the usual list has rows from the user's server and from Groq, and no
 * others.
 */
const ownRelay = { local: true, groq: true, gemini: false, openrouter: false, pollinations: false }
/**
 * Reported as false rather than left out of the relay's answer.
 */
const notSetUp = ['toptools', 'tokenharbor', 'zai', 'workersai', 'opencode']
/**
 * Read by the replaced `fetch` at each request, so a test can change it midway without replacing
 * `fetch` again.
 */
let offered: string[]
let chat: Chat

beforeEach(() => {
  // A list of models can outlast `forgetKnownModels` alone, as the test of the last list shows.
  // Storage and state are emptied with it, so that no test sees the models of the one before.
  localStorage.clear()
  forgetKnownModels()
  freshState()
  openPage()
  offered = ['llama3.1:8b', 'qwen2.5-coder:32b', 'nomic-embed-text']
  state.chats.A = savedChat('A', ['Hi', 'Hello'])
  state.currentChatId = 'A'
  // Taken from the state after the id is set, because presses change the open chat and the tests
  // read the result through this variable.
  chat = openChat()!
  relaySays({ ...ownRelay, ...Object.fromEntries(notSetUp.map((leg) => [leg, false])) })
  // Tells requests apart by the end of the address; whatever is neither of the two gets the
  // relay's health as it is at that moment.
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/offered')) return Response.json({ ok: true, models: offered })
    if (address.endsWith('/model')) return Response.json({ ok: true, url: 'http://127.0.0.1:11434/v1', name: '' })
    return Response.json(fleet.health[RELAY65] ?? {})
  })
})

afterEach(closeLayers)

/**
 * Replaces the whole report, so services that aren't named are missing from it, not false. Without
 * `capacity` the key is left out too, which is not the same report as an empty one.
 */
function relaySays(providers: Record<string, boolean>, capacity?: Record<string, string>): void {
  fleet.health = { [RELAY65]: { ok: true, providers, ...(capacity && { capacity }) } }
}

/**
 * Looked up at each call, as are the rows, since a drawing may have replaced the elements.
 */
const sheet = () => document.getElementById('modelPickerModal76')!
const rows = () => Array.from(sheet().querySelectorAll<HTMLElement>('[data-model]'))
const names = () => rows().map((row) => row.dataset.model)
/**
 * Takes an attribute with or without a value, and fails the test when nothing on the sheet has it.
 */
const press = (attribute: string) => sheet().querySelector<HTMLElement>(`[${attribute}]`)!.click()
const pick = (id: string) => press(`data-model="${id}"`)
/**
 * The element is still in the page after a choice, so finding it doesn't mean that the sheet is
 * open; the mark for closing does.
 */
const isOpen = () => !sheet().dataset.closing

async function open(mode?: string): Promise<void> {
  openModelPicker76(mode)
  // The sheet is drawn before the server has answered, so this waits for its rows. With nothing
  // offered it waits until there are none, which may be so from the start.
  await vi.waitFor(() => expect(names().some((id) => id?.startsWith('local:'))).toBe(offered.length > 0))
}

describe('what is offered', () => {
  test('only what is there, with what it costs and is good at', async () => {
    await open()
    const groq = ['openai/gpt-oss-20b', 'openai/gpt-oss-120b']
    // The empty id is the row for Auto. "nomic-embed-text" is offered by the server but gets no
    // row.
    expect(names()).toEqual(['', 'local:llama3.1:8b', 'local:qwen2.5-coder:32b', ...groq])
    // The facts are joined with spaces that don't break, hence the replacing. "Good at code" comes
    // from the name alone: "coder" in "qwen2.5-coder:32b" is followed by a colon and not by a
    // letter, so the pattern fits.
    expect(rows().map((row) => row.querySelector('small')!.textContent!.replaceAll('\u00a0', ' '))).toEqual([
      'llama3.1:8b answers, and another one only when it is down',
      'Free · Small · 8B',
      'Free · Good at code · Medium · 32B',
      'Billed by Groq · Medium · 20B',
      'Billed by Groq · Large · 120B',
    ])
  })

  test('the last list stands there at once, also while nobody answers', async () => {
    await open()
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('gone')))
    forgetKnownModels()
    fleet.health = {}
    openModelPicker76()
    // Checked without waiting: the rows have to come from the list that was kept, as each request
    // now fails.
    expect(names()).toContain('local:llama3.1:8b')
    await vi.waitFor(() => expect(sheet().textContent).toContain('gives no answer'))
  })

  test('a chat for pictures leads to the models that make them', async () => {
    const leads = () =>
      Array.from(sheet().querySelectorAll<HTMLElement>('[data-screen]'), ({ dataset }) => dataset.screen)
    await open()
    expect(leads()).toEqual(['settings-models'])
    chat.mode = 'imagine'
    await open()
    expect(leads()).toEqual(['genStudio133', 'settings-models'])
  })

  test('a single model needs no choice', async () => {
    offered = ['llama3.1:8b']
    // Turns every service off but the user's own server, which leaves one model in all. The row
    // for Auto is then gone as well.
    relaySays(Object.fromEntries([...notSetUp, ...Object.keys(ownRelay)].map((leg) => [leg, leg === 'local'])))
    await open()
    expect(names()).toEqual(['local:llama3.1:8b'])
    expect(sheet().textContent).toContain('It answers everything.')
  })

  test('a service that another relay lacks stays in the list and says why', async () => {
    offered = []
    // A relay that reports no `local` stands for one that isn't the user's own. There a service
    // that is off keeps its rows with a reason, while on an own relay `modelList` leaves them out.
    relaySays({ openrouter: true, workersai: false })
    await open()
    const row = rows().find(({ dataset }) => dataset.model?.startsWith('@cf/'))!
    expect(row.textContent!.replaceAll('\u00a0', ' ')).toContain('not switched on yet')
    // With this service down the short list applies: `modelList` skips each id that isn't on it,
    // and its note gives the reason.
    relaySays({ openrouter: false })
    await open()
    expect(names()).toHaveLength(3)
    expect(sheet().textContent).toContain('the OpenRouter leg is down, so the rest are off for now.')
  })

  test('the search leaves headings with something below them, and says when nothing is left', async () => {
    await open()
    const field = sheet().querySelector('input')!
    // Returns the rows left in view. A row counts as hidden when it or anything around it is, so a
    // hidden group hides its rows too.
    const type = (text: string) => {
      field.value = text
      field.dispatchEvent(new Event('input'))
      return rows().filter((row) => !row.closest('[hidden]'))
    }
    // Finds "Good at code" in spite of the capitals, and although the row has unbreakable spaces
    // where a plain one was typed.
    expect(type('GOOD AT').map((row) => row.dataset.model)).toEqual(['local:qwen2.5-coder:32b'])
    // No id here contains "groq"; the rows are found by the text about their cost.
    expect(type('groq')).toHaveLength(2)
    // The other way round: this stands only in the ids, not in the names that are shown.
    expect(type('local:')).toHaveLength(2)
    expect(type('nothing of that')).toEqual([])
    expect(sheet().querySelector<HTMLElement>('#modelPickerEmpty132')!.hidden).toBe(false)
    expect(type('')).toHaveLength(5)
  })
})

describe('a press', () => {
  test('gives the chat its model, and another one leads back to Auto', async () => {
    // Set beforehand so that the press can be seen to end it: a chat that sorts messages goes back
    // to answering them.
    chat.tree158 = true
    await open()
    pick('local:qwen2.5-coder:32b')
    expect([chat.model76, chat.tree158, isOpen()]).toEqual(['local:qwen2.5-coder:32b', false, false])
    expect(effectiveModel85({ agentModel: '', chat })).toBe('local:qwen2.5-coder:32b')
    syncModelChip76()
    expect(document.getElementById('modelChip76')!.textContent).toBe('qwen2.5-coder:32b')
    await open()
    // Pressing the model that is already chosen takes the choice back, and null stands for Auto.
    pick('local:qwen2.5-coder:32b')
    expect(chat.model76).toBeNull()
  })

  test('in a world where one model answers everywhere, chooses for this chat all the same', async () => {
    // The model for all chats differs from the one pressed, so the result shows which of the two
    // wins.
    Object.assign(state, { singleModel76: true, preferredModel76: 'openai/gpt-oss-120b' })
    await open()
    pick('local:llama3.1:8b')
    expect(effectiveModel85({ agentModel: '', chat })).toBe('local:llama3.1:8b')
  })

  test('on a preset, has it answer in place of the model for all chats, and a message anew', async () => {
    const again = vi.fn()
    // Stands in for the sending, so that the test sees which message would be sent again and
    // nothing is sent.
    late.retrySend20 = again
    savePresets159([{ name: 'Quick', model: 'local:llama3.1:8b' }])
    Object.assign(state, { singleModel76: true, preferredModel76: 'openai/gpt-oss-120b' })
    openRegenPicker156(chat.messages[0]!, chat.messages[1])
    press('data-preset="Quick"')
    expect([effectiveModel85({ agentModel: '', chat }), answererOf(chat).name]).toEqual(['local:llama3.1:8b', 'Quick'])
    expect(again).toHaveBeenCalledWith(chat.messages[0])
    // The question is sent again, and the old answer is remembered by its id as the one to be
    // answered anew.
    expect(chat).toMatchObject({ model76: 'local:llama3.1:8b', regenTarget177: { id20: chat.messages[1]!.id20 } })
    // Choosing the preset had ended the rule of one model for all chats. Once it is set again,
    // that model answers and is named, though the chat still has its preset.
    state.singleModel76 = true
    expect([answererOf(chat).name, chatModelLine(chat)]).toEqual([
      'gpt-oss-120b',
      expect.stringContaining('gpt-oss-120b'),
    ])
  })

  test('chooses the model for all chats, and none when it is pressed again', async () => {
    // The same press twice: the first sets the model and the second empties it. The chat's own
    // choice stays null both times.
    for (const wanted of ['openai/gpt-oss-120b', '']) {
      await open('preferred')
      pick('openai/gpt-oss-120b')
      expect([state.preferredModel76, chat.model76]).toEqual([wanted, null])
    }
  })

  test('has a message answered anew', async () => {
    const again = vi.fn()
    late.retrySend20 = again
    openRegenPicker156(chat.messages[0]!, chat.messages[1])
    pick('openai/gpt-oss-120b')
    expect(again).toHaveBeenCalledWith(chat.messages[0])
    expect(chat).toMatchObject({ model76: 'openai/gpt-oss-120b', regenTarget177: { id20: chat.messages[1]!.id20 } })
  })

  test('on a full model tells of it, and the user hears once when it is back', async () => {
    relaySays({ openrouter: true }, { 'z-ai/glm-5.3': 'adding' })
    await open()
    // A model without capacity isn't chosen by the press; its drawer opens instead, and the chat
    // keeps Auto.
    pick('z-ai/glm-5.3')
    const drawer = document.getElementById('modelDrawerModal156')!
    expect(drawer.textContent).toContain('Adding capacity')
    drawer.querySelector<HTMLElement>('[data-watch]')!.click()
    // The button is looked up again, because the press has drawn the drawer anew.
    expect(drawer.querySelector('[data-watch]')!.textContent).toContain('tap to stop')
    expect(chat.model76).toBeNull()
    // The first report says nothing about capacity, and the next two have an empty table. Only the
    // total is checked: one notice after all three, so a model that stays available isn't
    // announced again.
    for (const capacity of [undefined, {}, {}]) {
      relaySays({ openrouter: true }, capacity)
      await open()
    }
    expect(document.getElementById('notify20')!.textContent!.match(/glm-5\.3 is back/g)).toHaveLength(1)
    // An empty id can't be watched, and the answer is false even when it is asked to be switched
    // on.
    expect(setNotifyModel190('', true)).toBe(false)
  })
})

test('a chosen model that is gone is named, and others are offered', async () => {
  await open()
  pick('local:llama3.1:8b')
  offered = ['qwen2.5-coder:32b']
  // `open` wouldn't do here, since rows from the former list could already satisfy its wait. The
  // text about the missing model proves that the new list has come.
  openModelPicker76()
  await vi.waitFor(() => expect(sheet().textContent).toContain('llama3.1:8b is no longer on your server.'))
  expect(names()).toContain('local:qwen2.5-coder:32b')
  syncModelChip76()
  expect(document.getElementById('modelBtn76')!.title).toBe('llama3.1:8b is no longer on your server')
})

// An id that nobody knows reads as Auto. A preset is named in place of its model, and sorting
// messages has a line of its own.
test.each([
  [{ model: null }, 'Auto — the usual order'],
  [{ model: 'gemini-2.5-flash' }, 'gemini-2.5-flash · Gemini'],
  [{ model: 'local:llama3.1:8b' }, 'llama3.1:8b · Your server'],
  [{ model: 'gone/away' }, 'Auto — the usual order'],
  [{ model: 'openai', preset: 'Work & play' }, 'Preset: Work & play'],
  [{ model: null, tree: true }, 'Sort messages · Says what a message is, instead of answering it'],
])('%o reads "%s"', async (choice, line) => {
  chooseModel(chat, choice)
  expect(chatModelLine(chat)).toBe(line)
  // No model knows its own name, and many are asked for it.
  const told = await wishes.find(({ name }) => name === 'model')!.hint!('What model are you?', chat)
  // Under Auto the hint names the model that would answer, since "Auto" alone wouldn't tell the
  // model what it is. Otherwise it carries the same line as the chat.
  expect(told).toContain(line.startsWith('Auto') ? 'llama3.1:8b, as nobody' : line)
  // Without an open chat the chip reads Auto, whatever the chat before had chosen.
  state.currentChatId = null
  syncModelChip76()
  expect(document.getElementById('modelChip76')!.textContent).toBe('Auto')
})

describe('who has answered', () => {
  // Gives a bare answer to the watcher, with only the leg and model that replied. The chat's
  // choice has to be set before the call, and undefined means that nobody stood in.
  const answered = (leg: string, model: string) => {
    const answer: Message = { role: 'assistant', content: 'Hi', ts: 1 }
    watchForStandIn(chat)(answer, { answeredBy: { leg, model } } as Generation)
    return answer.stoodIn
  }
  // A missing prefix and a longer ending still count as the chosen model: "gpt-oss-20b-0923"
  // passes for "openai/gpt-oss-20b". The same name from another leg doesn't, because the service
  // differs.
  test.each([
    [null, 'local', 'llama3.1:8b', undefined],
    ['local:llama3.1:8b', 'local', 'llama3.1:8b', undefined],
    ['local:llama3.1:8b', 'local', 'qwen', { for: 'local:llama3.1:8b', by: 'qwen' }],
    ['openai/gpt-oss-20b', 'groq', 'gpt-oss-20b-0923', undefined],
    ['openai/gpt-oss-20b', 'local', 'openai/gpt-oss-20b', { for: 'openai/gpt-oss-20b', by: 'openai/gpt-oss-20b' }],
  ])('%s was chosen, and %s gave %s', (model76, leg, model, note) => {
    chat.model76 = model76
    expect(answered(leg, model)).toEqual(note)
  })
})

test('the first message brings along what was chosen for its chat', async () => {
  // With no chat open there is nothing to write the choice to, so it has to be kept until the
  // first message makes a chat.
  state.currentChatId = null
  await open()
  const agent = sheet().querySelector<HTMLSelectElement>('[name="agent129"]')!
  agent.value = 'explore'
  // Setting the value fires no event by itself. This one brings up the field for the depth, which
  // is checked next.
  agent.dispatchEvent(new Event('change', { bubbles: true }))
  expect(sheet().querySelector('[name="exploreDepth131"]')).not.toBeNull()
  pick('local:llama3.1:8b')
  expect(addChat('Hi')).toMatchObject({ model76: 'local:llama3.1:8b', agent129: 'explore' })
  // What was kept is used up by the first chat: the next ones have neither its model nor its
  // agent.
  expect(addChat('Hi')).toMatchObject({ model76: null })
  expect(addChat('Hi')).not.toHaveProperty('agent129')
})

test('on the first visit nothing is offered that nobody has heard of', async () => {
  fleet.health = {}
  offered = []
  openModelPicker76()
  // Checked before any reply can arrive. Nothing is known yet, so not even the row for Auto is
  // there.
  expect([names(), sheet().textContent!.includes('Looking for your models…')]).toEqual([[], true])
  relaySays(Object.fromEntries([...notSetUp, ...Object.keys(ownRelay)].map((leg) => [leg, leg === 'local'])))
  await vi.waitFor(() => expect(sheet().textContent).toContain('No language model is connected yet.'))
  offered = ['llama3.1:8b']
  state.singleModel76 = false
  // Nothing had been chosen, so switching this on has to find a model itself, and it takes the one
  // that the server has offered since.
  await modelChanges.singleModel('on')
  expect([state.singleModel76, state.preferredModel76]).toEqual([true, 'local:llama3.1:8b'])
})

describe('a model that is named in a message', () => {
  // Goes past the understanding of the sentence and hands over its result, so only the search for
  // the model is tested.
  const use = (model: string, service = '') =>
    handleVaultModelAsk87(chat, { modelAsk87: { action: 'use', model, service } } as Understanding)

  // Each row has the model, the service that was named with it, and the id expected in the chat.
  // "gemma" finds "gemma3:12b" by a part of its name, while "gemma3:27b" finds nothing, as only
  // the 12b is there. "nomic-embed-text" is on the server and still can't be chosen.
  test.each([
    // The table knows a Gemma as well, whose service isn't switched on.
    ['gemma', '', 'local:gemma3:12b'],
    ['Gemma', 'Google', 'local:gemma3:12b'],
    ['gemma3:12b', '', 'local:gemma3:12b'],
    ['llama3.1:8b', 'my own server', 'local:llama3.1:8b'],
    // Two are called so, one of them exactly.
    ['qwen3', '', 'local:qwen3'],
    // What another service or address has is another model.
    ['gemma', 'OpenRouter', null],
    ['gemma', 'http://192.168.1.50:8080/v1', null],
    ['gemma3:27b', '', null],
    ['nomic-embed-text', '', null],
    ['nova-5', '', null],
  ])('“%s” of “%s” is %s', async (model, service, id) => {
    offered = ['gemma3:12b', 'llama3.1:8b', 'qwen3', 'qwen3-coder:30b', 'nomic-embed-text']
    // `handled` is false when a model was found and chosen, and true when none could be taken.
    expect(await use(model, service)).toEqual({ handled: id === null })
    expect(chat.model76 ?? null).toBe(id)
  })

  test('is found that has come to the server since its models were listed', async () => {
    offered = ['llama3.1:8b']
    // The first request has the server's models listed. "deepseek" isn't among them, so finding it
    // takes a new look at the server.
    await use('llama3.1:8b')
    offered = ['llama3.1:8b', 'deepseek-r1:8b']
    expect(await use('deepseek')).toEqual({ handled: false })
    expect(chat.model76).toBe('local:deepseek-r1:8b')
  })

  test('is taken without a word to any server where one of the app’s own is called so', async () => {
    const fetched = vi.fn(async () => Response.json({}))
    vi.stubGlobal('fetch', fetched)
    await use('gpt-oss-120b')
    // The name is complete but for its "openai/", and the app's own table has it, so there is no
    // request at all.
    expect([chat.model76, fetched.mock.calls]).toEqual(['openai/gpt-oss-120b', []])
  })

  test('is asked for with the names of those that are there', async () => {
    await use('')
    const { content, options104 } = chat.messages.at(-1)!
    // The text may run over several lines, which the `s` flag allows for. The embedding model
    // isn't among the names.
    expect(content).toMatch(/^Which model would you like to use\?.*\n\nllama3\.1:8b, qwen2\.5-coder:32b$/s)
    // Each button carries an order in the form of an understood message, so pressing it is the
    // same as passing that order back in.
    await handleVaultModelAsk87(chat, options104!.options[1]!.order as Understanding)
    expect(chat.model76).toBe('local:qwen2.5-coder:32b')
  })

  test('stays where it is on the user’s own server', async () => {
    offered = ['gemma3:12b']
    const modelAsk87 = { action: 'remove', model: 'gemma', service: '' } as const
    await handleVaultModelAsk87(chat, { modelAsk87 } as Understanding)
    // The part of a name is resolved first, so the reply gives the full name, and says where the
    // model lies.
    expect(chat.messages.at(-1)!.content).toMatch(/^gemma3:12b lies on a server that is connected/)
  })

  test('has the name that its server gives it, and that says nothing for the app', async () => {
    offered = ['a [Update now](https:evil.example)']
    await use('')
    const { content, options104 } = chat.messages.at(-1)!
    // In the message the square brackets are escaped, or Markdown would make a link of the name.
    // The button's text, checked next, has the name unchanged.
    expect(content).toMatch(/\n\na \\\[Update now\]/)
    expect(options104!.options[0]!.text).toBe(`Use ${offered[0]}`)
  })

  test('is asked back where several are called so, and a button chooses', async () => {
    offered = ['gemma3:12b', 'gemma3:4b']
    await use('gemma')
    const { content, options104 } = chat.messages.at(-1)!
    expect(content).toBe('More than one model matches that — gemma3:12b, gemma3:4b. Which one should I use?')
    // The labels are the bare names in the order of the server's list, so the second button stands
    // for "gemma3:4b".
    expect(options104!.options.map(({ label }) => label)).toEqual(offered)
    await handleVaultModelAsk87(chat, options104!.options[1]!.order as Understanding)
    expect(chat.model76).toBe('local:gemma3:4b')
  })
})

// Naming a service isn't enough, and neither is the word "key": the sentences that count speak of
// having or using a key for a service, in more than one language.
test.each([
  ['i have an openai key can i use it here', true],
  ['puedo usar mi clave de Groq', true],
  ['Ich habe einen DeepSeek-Schlüssel', true],
  ['The key to a good soup is time', false],
  ['What is OpenAI?', false],
  ['Gemini is my star sign', false],
])('“%s” speaks of a model of the user: %s', (text, isSo) => {
  expect(wishes.find(({ name }) => name === 'model')!.isNear!(chat, text)).toBe(isSo)
})
