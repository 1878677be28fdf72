/*
 * Plays the extension's side of chrome.runtime for tests. Commands that a page sends are recorded
 * in order and answered from a table that a test may change at any time, since it is read anew for
 * each command. Ports work the other way round: a test pushes messages to the page's listeners
 * with tell and ends the connection with close.
 */
import { vi } from 'vitest'
import type { ExtensionPort, Messaging } from '#browser/chrome/transport'

/** An extension as a page sees it, whose every answer the test decides: a function, an answer, or none at all. */
export interface PlayedExtension {
  sent: { type: string; action: string; params: Record<string, unknown>; requestId?: string }[]
  answers: Record<string, unknown>
  runtime: Messaging
  port: { posted: { action: string; requestId: string }[]; tell(message: unknown): void; close(): void; opened: number }
}

/**
 * Has the form of a real extension id: 32 letters from a to p, here the same 16 twice.
 */
export const extensionId = 'abcdefghijklmnopabcdefghijklmnop'

export function playExtension(answers: Record<string, unknown> = {}): PlayedExtension {
  const hear: ((message: unknown) => void)[] = []
  const gone: (() => void)[] = []
  const played: PlayedExtension = {
    sent: [],
    answers: {
      getStatus: { ok: true, status: { connected: true, paused: false } },
      attend: { ok: true },
      ...answers,
    },
    runtime: {
      sendMessage(_, message, heard) {
        const command = message as PlayedExtension['sent'][number]
        played.sent.push(command)
        const answer = played.answers[command.action]
        // The callback is then never called, as with an extension that stays silent, so a caller
        // has to run into its own time limit.
        if (answer === undefined) return
        // Resolving first lets an answer be a plain value, a promise, or a function of the params
        // that gives back either. The callback thus always runs later, never inside sendMessage.
        void Promise.resolve(typeof answer === 'function' ? answer(command.params) : answer).then((told) => {
          // An Error as the answer stands for a failed delivery. As in Chrome, lastError can be
          // read during the callback and is gone after it.
          played.runtime.lastError = told instanceof Error ? { message: told.message } : undefined
          heard(told instanceof Error ? undefined : told)
          played.runtime.lastError = undefined
        })
      },
      connect(): ExtensionPort {
        played.port.opened += 1
        return {
          postMessage: (message) => void played.port.posted.push(message as never),
          disconnect() {},
          onMessage: { addListener: (listener) => void hear.push(listener) },
          onDisconnect: { addListener: (listener) => void gone.push(listener) },
        }
      },
    },
    port: {
      posted: [],
      opened: 0,
      tell: (message) => {
        for (const listener of hear) listener(message)
      },
      close: () => {
        // Empties the list before it calls anyone, so a second close doesn't reach the same
        // listeners, and one added meanwhile waits for the next close.
        for (const listener of gone.splice(0)) listener()
      },
    },
  }
  vi.stubGlobal('chrome', { runtime: played.runtime })
  return played
}
