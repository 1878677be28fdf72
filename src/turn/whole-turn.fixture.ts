import { afterEach, beforeAll, beforeEach, vi } from 'vitest'
import '#chats/offers'
import '#memory/offers'
import '#models/offers'
import '#render/offers'
import '#tools/offers'
import '#turn/offers'
import { resolveAsk74 } from '#chats/ask-once'
import { quietWork } from '#core/in-quiet'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { openChat } from '#core/state'
import { fileToStoredItem } from '#files/stored-item'
import { circuit85 } from '#models/failures'
import { probe } from '#relay/connection'
import { asUserSays } from '#turn/orders/own-words.fixture'
import { start } from '#turn/sending/send'
import { prepareToAnswer } from '#turn/stages'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { type ScriptedModels, startModels } from '../../tests/support/model-server'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'
import { openPage } from '../../tests/support/page'

const rooms = { ...late }

/** What a turn has around it: a real relay, the web, and a model that says what the test wants. */
export interface Around {
  world: OutsideWorld
  models: ScriptedModels
  /** To a server with further settings. With a `MODEL_KEY` the model counts as a quick one, which sorts each message. */
  connect(settings: Record<string, string>): Promise<void>
  /** To a small model on the user's own machine that is quick enough to sort each message, and errs as others at home do. */
  connectQuickOne(settings?: Record<string, string>): Promise<void>
  /** Nothing is saved, and every room is there, as at the start of each test. */
  startAnew(): void
  /** Sends a message with its files, in a new chat if none is named, and gives what was answered. */
  say(text: string, chatId?: string, files?: readonly File[]): Promise<Message>
  /** Whether what was taken from a letter is kept as it is shown, without a press of the test's own. */
  keepsRead: boolean
  /** Presses a button below the next question that the app asks, and gives that question. */
  press(button: string): Promise<Message>
  /** Says yes to all that the app asks meanwhile, as before it deletes something, or chooses the second or third thing. */
  agree<T>(work: () => Promise<T>, place?: number): Promise<T>
}

const openQuestion = () => openChat()?.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)

async function keepingRead(sent: Promise<unknown>): Promise<void> {
  const pressYes = () => {
    const { id, kind } = openQuestion()?.confirm74 ?? {}
    if (id && kind === 'keep-read') resolveAsk74(id, 'yes')
  }
  const yes = setInterval(pressYes, 20)
  await sent.finally(() => clearInterval(yes))
}

/** For whole turns without a browser. Call it once in a file; what it gives is new for each test. */
export function wholeTurns(): Around {
  const around = {
    keepsRead: true,
    async connect(settings: Record<string, string> = {}) {
      reachLocalRelay({ ...around.world.settings, MODEL_URL: around.models.url, ...settings })
      await probe()
    },
    async connectQuickOne(settings: Record<string, string> = {}) {
      await around.connect({ ...settings, MODEL_KEY: 'secret' })
      const reach = globalThis.fetch
      vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
        const answer = await reach(...asked)
        if (!String(asked[0]).endsWith('/health')) return answer
        const told = (await answer.json()) as { providers: object }
        return Response.json({ ...told, providers: { ...told.providers, keyed: false } })
      })
      await probe()
    },
    startAnew() {
      localStorage.clear()
      freshState()
      Object.assign(late, rooms, { permAsk6: async () => true })
    },
    async say(text: string, chatId: string | null = null, given: readonly File[] = []) {
      const files = await Promise.all(given.map(async (file) => ({ ...(await fileToStoredItem(file)), file })))
      const sent = start({ text, whose: 'typed', files, fresh: true, chatId })
      await (around.keepsRead ? keepingRead(sent) : sent)
      return openChat()!.messages.at(-1)!
    },
    async press(button: string) {
      const question = await vi.waitUntil(openQuestion)
      resolveAsk74(question.confirm74!.id, button)
      return question
    },
    async agree<T>(work: () => Promise<T>, place: number = 1) {
      const pressYes = () => {
        const { id, kind, buttons } = openQuestion()?.confirm74 ?? {}
        if (id) resolveAsk74(id, buttons?.[kind === 'keep-read' ? 0 : place - 1]?.id ?? 'allow')
      }
      const yes = setInterval(pressYes, 100)
      return work().finally(() => clearInterval(yes))
    },
  } as Around
  beforeAll(prepareToAnswer)
  beforeEach(async () => {
    around.startAnew()
    openPage()
    for (const group of Object.keys(circuit85)) delete circuit85[group]
    vi.spyOn(console, 'info').mockReturnValue()
    vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
    vi.stubGlobal(
      'ResizeObserver',
      class {
        observe() {}
        disconnect() {}
      },
    )
    vi.stubGlobal('CSS', { escape: (text: string) => text })
    vi.stubGlobal('requestAnimationFrame', (paint: () => void) => setTimeout(paint))
    around.models = Object.assign(await startModels(), { ownWords: asUserSays })
    around.world = await outsideWorld()
    await around.connect({})
  })
  afterEach(async () => {
    // What is asked after an answer makes room for the next turn and comes again after it: that would be in the next test.
    for (let work = quietWork(); work; work = quietWork()) {
      work.stop()
      await new Promise((next) => setTimeout(next))
    }
    vi.unstubAllGlobals()
    await around.models.close()
  })
  return around
}
