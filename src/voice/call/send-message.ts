import { isAsking } from '#chats/ask-once'
import { messageKey } from '#chats/message'
import { spokenText } from '#chats/messages/answer-text'
import { sayMore } from '#chats/messages/edit-message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genStop, newestGeneration } from '#core/running'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Failure } from '#models/types'
import { pause } from '#relay/deadline'
import { whyNoMaker } from '#studio/makers'
import { notMade, studioSays } from '#studio/says'
import type { RunRecord } from '#studio/types'
import { call } from '#voice/call/state'
import { voiceSays } from '#voice/says'
import { fileOf } from '#voice/transcribe/call'

/** Where a message of the call stands in its chat, which is also what the call leaves behind. */
export interface Progress {
  /** All that has been answered so far. */
  text: string
  /** Nothing is being written: it is complete, or asks something. */
  isOver: boolean
  /** Nobody works on it, and there is no answer. */
  isLost: boolean
}

const lostAfterMs = 3000
const longestMs = 90_000
/** Lines that no model writes may be put right a moment later. */
const settledMs = 200
/** To make a file of what was said takes a moment, and the answer is not to wait for it. By then most have begun. */
const fileAfterMs = 1500

/** One message that was said or typed in a call, from Send to the last word of its answer. */
export class CallTurn {
  /** When something was last seen to work on it. */
  private busyAt = Date.now()
  private chatId: string | null = state.currentChatId
  private before = new Set(this.chat()?.messages)
  private isSent = false
  private key = ''
  private text = ''
  /** What has come of the beginning of a sentence is being taken back, and nobody is to hear it. */
  private isGoingOn = false
  private changedAt = 0

  constructor(
    private said: string,
    private pieces: readonly Float32Array[],
  ) {
    this.send()
  }

  private send(): void {
    void late.sendSpoken(this.said).finally(() => {
      this.isSent = true
    })
  }

  /** Nobody has answered. */
  again(): this {
    const message = this.message()
    this.busyAt = Date.now()
    if (message) late.retrySend20(message)
    else this.send()
    return this
  }

  look(): Progress {
    const chat = this.chat()
    const message = this.message()
    const generation = newestGeneration(chat?.id ?? null)
    const now = Date.now()
    if (generation) this.busyAt = now
    const isQuiet = now - this.busyAt > (this.isSent ? lostAfterMs : longestMs)
    if (!chat || !message || this.isGoingOn) return { text: '', isOver: false, isLost: isQuiet }
    if (this.pieces.length > 0) void this.keepSound()
    const replies = repliesTo(message, chat)
    const isBeingWritten = generation?.partial && !(generation.answer && replies.includes(generation.answer))
    let isUnknown = false
    const said = replies.map((reply) => {
      if (reply.failure) return spokenFailure(reply.content, reply.failure)
      const run = runOf(reply)
      if (!run) return spokenText(reply)
      // Whether anything makes it is known a moment later.
      isUnknown ||= run.status === 'running' && whyNoMaker(run.kind) !== ''
      return isUnknown ? '' : spokenMaking(run)
    })
    const texts = [...said, isBeingWritten ? generation.partial : '']
    const text = texts.filter(Boolean).join('\n\n')
    if (text !== this.text) {
      this.text = text
      this.changedAt = now
      repaint()
    }
    const isSettled = now - this.changedAt >= settledMs || replies.at(-1)?.finishedAt83 !== undefined
    const isOver = replies.length > 0 && !isUnknown && isSettled && (!generation || isAsking(chat.id))
    return { text, isOver, isLost: isQuiet && replies.length === 0 }
  }

  /** It waits for the connection, and is answered when that is back. */
  isKept(): boolean {
    return this.message()?.sendState20 === 'sending'
  }

  /** Somebody has deleted it, perhaps in another tab. What was said there belongs to no other one. */
  hasNoChat(): boolean {
    return this.chatId !== null && !this.chat()
  }

  /** The sentence went on: the message says all of it, and is answered anew. False when it isn't there yet. */
  async goOn(said: string, pieces: readonly Float32Array[]): Promise<boolean> {
    const chat = this.chat()
    const message = this.message()
    if (!chat || !message) return false
    this.said = said
    this.pieces = pieces
    this.text = ''
    this.isGoingOn = true
    await sayMore(chat, message, said)
    this.isGoingOn = false
    return true
  }

  stop(): void {
    const chat = this.chat()
    if (chat) genStop(chat.id)
  }

  /** Another tab may have put copies in the place of a chat's messages. */
  message(): Message | undefined {
    const chat = this.chat()
    const own = chat?.messages.findLast((one) =>
      this.key
        ? messageKey(one) === this.key
        : one.role === 'user' && one.content === this.said && !this.before.has(one),
    )
    if (own) this.key = messageKey(own)
    return own
  }

  /** The first message of all makes its chat. */
  private chat(): Chat | undefined {
    this.chatId ??= state.currentChatId
    return state.chats[this.chatId ?? '']
  }

  /** What was said can be played where it stands. */
  private async keepSound(): Promise<void> {
    const { pieces } = this
    this.pieces = []
    await pause(fileAfterMs)
    const message = this.message()
    if (!message) return
    if (message.voiceAudio63) URL.revokeObjectURL(message.voiceAudio63)
    message.voiceAudio63 = URL.createObjectURL(fileOf(pieces))
    recorded.push({ chatId: this.chatId!, key: messageKey(message), address: message.voiceAudio63 })
    if (recorded.length > mostRecorded) forget(recorded.shift()!)
    save(this.chat())
  }
}

/** What was ordered with a message, also once it stands there. Its caption only says again what was wanted. */
function runOf(reply: Message): RunRecord | undefined {
  if (!reply.making && !reply.imageUrl && !reply.videoUrl) return undefined
  return state.genRuns136.list.find((run) => run.id === reply.making || run.messageKey === messageKey(reply))
}

function repliesTo(question: Message, { messages }: Chat): Message[] {
  // A correction is hidden, and the answer that it has put right is read out.
  const corrected = question.hidden71 && messages.find((one) => messageKey(one) === question.amendTarget71)
  if (corrected) return [corrected]
  return messages
    .slice(messages.indexOf(question) + 1)
    .filter(({ role, hidden71, origin107 }) => role === 'assistant' && !hidden71 && origin107 !== 'scheduled')
}

/** Those of a whole day would fill the memory. */
const mostRecorded = 40
const recorded: { chatId: string; key: string; address: string }[] = []

function forget({ chatId, key, address }: (typeof recorded)[number]): void {
  const message = state.chats[chatId]?.messages.find((one) => messageKey(one) === key)
  if (message?.voiceAudio63 === address) delete message.voiceAudio63
  URL.revokeObjectURL(address)
}

/** The chat has it too, and more exactly. */
function spokenFailure(text: string, { kind }: Failure): string {
  return voiceSays({ tongue: call.language })(kind === 'settings' ? 'call.settings' : 'call.unanswered', { text })
}

/** Of a picture or video that was ordered: that it comes, or why it doesn't. */
function spokenMaking({ kind, status, rows }: RunRecord): string {
  const spoken = { tongue: call.language }
  const isComing = status === 'running' || status === 'completed'
  return isComing ? voiceSays(spoken)(`call.${kind}`) : notMade(studioSays(spoken), rows[0]!)
}
