import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { spokenLanguage } from '#rules/language/spoken'
import { scheduleRetry117 } from '#schedule/speech-retries'
import { callSound } from '#voice/call/player'
import { areAllSaid, isEcho, notYetSaid, sentencesOf, soundsOf } from '#voice/call/sentences'
import { call } from '#voice/call/state'
import { ttsServer20 } from '#voice/speech/clip'
import { type Engine, type Speaking, speakPiece } from '#voice/speech/speak'
import { prepareSpokenText117 } from '#voice/speech/text'
import { serverVoiceFor76 } from '#voice/voices'

interface Told {
  /** There is something to hear. */
  sounds(): void
  /** All that is known of it has been said, or nobody could say it. */
  over(hasFailed: boolean): void
}

interface Piece {
  text: string
  language: string
}

/**
 * A clip goes through the page's own sound, which the microphone is kept from hearing. What the device says by itself
 * isn't, so that comes last, and the call is deaf meanwhile.
 */
const engines: readonly Engine[] = ['clip', 'app', 'device']
const againAfter = 2000
/** Long enough that the voice flows, short enough that it is soon there. */
const usual = 240
/** Whoever has heard the rest needn't wait for so many last words. */
const mostUnheard = 3
/** The first words are not to wait for the end of a long sentence. */
const firstClause = /^.{50,}?[,;:–—](?=\s)/su

/** An answer that is read out while it is still being written. */
export class SpokenReply {
  /** When it was first heard; never, as long as it wasn't. */
  soundedAt = Number.POSITIVE_INFINITY
  private said: string[] = []
  private pieces: Piece[] = []
  private engines = [...engines]
  private speaking: Speaking | null = null
  /** Until it has been heard to its end. */
  private saying: Piece | null = null
  /** So many of its characters have been heard. */
  private reached = 0
  private closing = ''
  private waiting: ReturnType<typeof setTimeout> | undefined
  private isWhole = false
  private isHeld = false
  private isOver = false
  /** As it was spoken: the microphone may have heard it. */
  private spoken = ''

  constructor(private readonly told: Told) {}

  /**
   * Takes the answer as it stands now. `isWhole`: nothing more is to come for the moment. `question` is read out whatever was said before: it may
   * end as a mail does that it is about.
   */
  grow(text: string, isWhole: boolean, question: string = ''): void {
    if (this.isOver) return
    const fresh = notYetSaid(sentencesOf(text, isWhole), this.said)
    if (isWhole && !areAllSaid(sentencesOf(question, true), [...this.said, ...fresh]))
      fresh.push(...sentencesOf(question, true))
    this.said.push(...fresh)
    // It stood behind what was asked before.
    if (fresh.length > 0) this.closing = ''
    for (const sentence of fresh) this.add(sentence, text)
    const isNews = isWhole && !this.isWhole
    this.isWhole = isWhole
    if (fresh.length > 0) void this.prepareNext()
    if (fresh.length > 0 || isNews) this.next()
  }

  hasSounded(): boolean {
    return this.soundedAt < Number.POSITIVE_INFINITY
  }

  /** All that was given to it. */
  text(): string {
    return this.said.join(' ')
  }

  /** Whoever speaks is heard, as long as it isn't the device itself that speaks. */
  canBeInterrupted(): boolean {
    return this.engines[0] === 'clip'
  }

  /** The microphone has heard it, and not its user. Whoever writes that down may write "10" for "ten". */
  hasSaid(heard: string): boolean {
    const lately = this.spoken.slice(-1000)
    return isEcho(heard, lately) || isEcho(prepareSpokenText117(heard, 'en'), lately)
  }

  /** Whether this is among what was given to it. */
  holds(text: string): boolean {
    return areAllSaid(sentencesOf(text, true), this.said)
  }

  /** Whether all of it was heard but for the last words. `answer` is its own voice where it has just said that: a mail may end with “Yes”. */
  isHeard(answer: string): boolean {
    const { saying, reached, pieces, closing } = this
    const now = saying?.text ?? ''
    const unsaid = [now.slice(reached), ...pieces.map(({ text }) => text)].join(' ')
    const left = unsaid.slice(0, Math.max(0, unsaid.length - closing.length))
    const lately = soundsOf(now.slice(0, reached)).slice(-mostUnheard)
    return soundsOf(left).length <= mostUnheard && !lately.includes(soundsOf(answer)[0] ?? '')
  }

  /** Whether this was its own last word, as where a mail that is read out ends with “Yes, send it”. */
  endsWith(answer: string): boolean {
    const last = soundsOf(this.spoken).slice(-mostUnheard)
    return !this.closing && (last.includes(soundsOf(answer)[0] ?? '') || this.hasSaid(answer))
  }

  /** It may have been only a noise. */
  hold(): void {
    this.isHeld = true
    this.speaking?.pause()
  }

  goOn(): void {
    this.isHeld = false
    if (this.speaking) this.speaking.resume()
    else this.next()
  }

  /** What is left of it isn't wanted, but what comes later is. */
  skip(): void {
    this.speaking?.stop()
    Object.assign(this, { speaking: null, saying: null, pieces: [], isHeld: false, isWhole: true })
  }

  stop(): void {
    this.isOver = true
    clearTimeout(this.waiting)
    this.speaking?.stop()
  }

  /** Asks once more, behind all that it has to say. */
  closeWith(question: string): void {
    if (!this.closing) this.add(question, question)
    this.closing = question
    this.next()
  }

  private add(sentence: string, reply: string): void {
    const usualLanguage = spokenLanguage(reply, call.language)
    const language = spokenLanguage(sentence, usualLanguage)
    const spoken = prepareSpokenText117(sentence, language)
    if (!/[\p{L}\p{N}]/u.test(spoken)) return
    // The lines of a list have no stop, and would run into each other.
    const text = /[\p{L}\p{N}]$/u.test(spoken) ? `${spoken}.` : spoken
    const last = this.pieces.at(-1)
    // The first one in line is being fetched already.
    const isOpen = last && this.pieces.length > 1 && last.language === language
    if (isOpen && last.text.length + text.length < usual) last.text += ` ${text}`
    else if (this.spoken || last) this.pieces.push({ text, language })
    else {
      const [start = ''] = text.length > usual / 2 ? (firstClause.exec(text) ?? []) : []
      const rest = text.slice(start.length).trim()
      this.pieces.push(...[start, rest].filter(Boolean).map((part) => ({ text: part, language })))
    }
  }

  private next(): void {
    if (this.speaking || this.waiting || this.isHeld || this.isOver) return
    const piece = this.pieces.shift()
    if (piece) this.say(piece)
    else if (this.isWhole) this.told.over(false)
  }

  /** The next clip is made as soon as this one is there, and not beside it: many a speech service has one pair of hands. */
  private async prepareNext(): Promise<void> {
    if (!this.speaking || !this.saying || !this.canBeInterrupted()) return
    const { text, language } = this.saying
    const voice = serverVoiceFor76(call.voiceId43)
    const clip = await ttsServer20(text, voice, language)
    const [next] = this.pieces
    if (clip && next && !this.isOver) void ttsServer20(next.text, voice, next.language)
  }

  private say(piece: Piece, isSecondTry = false): unknown {
    this.waiting = undefined
    const [engine] = this.engines
    if (!engine) {
      this.stop()
      return this.told.over(true)
    }
    const { text, language } = piece
    const { voiceId43: preset, speed43: speed } = call
    Object.assign(this, { saying: piece, reached: 0 })
    this.speaking = speakPiece(
      engine,
      { text, language, preset, speed, player: callSound().player, idBegins: 'call62-' },
      {
        started: () => {
          this.spoken += ` ${text}`
          this.soundedAt = Math.min(this.soundedAt, Date.now())
          this.told.sounds()
        },
        reached: (characters) => {
          this.reached = characters
        },
        ended: (failure) => {
          this.speaking = null
          if (!failure) {
            this.saying = null
            return this.next()
          }
          if (failure.why === 'no-clip' && !isSecondTry) {
            this.waiting = setTimeout(() => this.say(piece, true), againAfter)
            return
          }
          if (failure.why === 'no-clip') sayLater(piece)
          this.engines.shift()
          this.say(piece)
        },
      },
    )
    void this.prepareNext()
  }
}

/** Nothing of a temporary chat stays on the device. */
function sayLater({ text }: Piece): void {
  if (isTemporary()) return
  const voice = serverVoiceFor76(call.voiceId43)
  scheduleRetry117({ kind: 'tts', text, voice, language: state.speechLanguage117, chatId: state.currentChatId ?? '' })
}
