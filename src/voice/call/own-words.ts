/*
 * Chooses the short lines that a call speaks for the app itself: about a failed answer, an ordered
 * picture or video, or a reminder. Each function looks up the same table by language and does
 * something else on a miss: a failure gives back the content handed in, a picture or video an
 * English sentence, a reminder its text unchanged. English has no row, so it takes these ways. No
 * state is kept.
 */
import type { FailureKind } from '#models/types'
import { makingWords, whyInWords } from '#studio/making-words'
import type { RunRecord } from '#studio/types'

/** What the app itself says in a call. The chat has it too, and more exactly. */
interface OwnWords {
  unanswered: string
  /** Only the user can put it right. */
  settings: string
  reminder: string
  picture: string
  video: string
}

/**
 * Keys are bare codes, so 'de' finds a row and 'de-DE' finds none and is told as English is.
 */
const ownWords: Readonly<Record<string, OwnWords>> = {
  de: {
    unanswered: 'Darauf kam gerade keine Antwort. Versuch es gleich noch einmal.',
    settings: 'Darauf kann ich gerade nicht antworten. Was dafür fehlt, steht im Chat.',
    reminder: 'Erinnerung',
    picture: 'Das Bild kommt gleich.',
    video: 'Das Video kommt gleich.',
  },
  es: {
    unanswered: 'No llegó ninguna respuesta. Inténtalo de nuevo en un momento.',
    settings: 'Ahora no puedo responder a eso. Lo que falta está escrito en el chat.',
    reminder: 'Recordatorio',
    picture: 'La imagen viene enseguida.',
    video: 'El vídeo viene enseguida.',
  },
  fr: {
    unanswered: "Aucune réponse n'est arrivée. Réessaie dans un instant.",
    settings: 'Je ne peux pas répondre pour le moment. Ce qui manque est écrit dans le chat.',
    reminder: 'Rappel',
    picture: 'L’image arrive.',
    video: 'La vidéo arrive.',
  },
  it: {
    unanswered: 'Non è arrivata nessuna risposta. Riprova tra un momento.',
    settings: 'Ora non posso rispondere. Che cosa manca è scritto nella chat.',
    reminder: 'Promemoria',
    picture: 'L’immagine arriva subito.',
    video: 'Il video arriva subito.',
  },
  pt: {
    unanswered: 'Não chegou nenhuma resposta. Tente de novo daqui a pouco.',
    settings: 'Agora não consigo responder. O que falta está escrito na conversa.',
    reminder: 'Lembrete',
    picture: 'A imagem já vem.',
    video: 'O vídeo já vem.',
  },
  zh: {
    unanswered: '刚才没有收到回答，请稍后再试。',
    settings: '我现在无法回答，缺少什么请看聊天记录。',
    reminder: '提醒',
    picture: '图片马上就来。',
    video: '视频马上就来。',
  },
}

/** A failure is told in English, whatever is spoken. */
export function spokenFailure(content: string, kind: FailureKind, language: string): string {
  const words = ownWords[language]
  return words ? (kind === 'settings' ? words.settings : words.unanswered) : content
}

/** Of a picture or video that was ordered: that it comes, or why it doesn't. */
export function spokenMaking(
  { kind, status, rows }: Pick<RunRecord, 'kind' | 'status' | 'rows'>,
  language: string,
): string {
  const words = ownWords[language]
  if (status !== 'running' && status !== 'completed') {
    const { stopped, failed } = makingWords(language)
    const why = whyInWords(language, rows[0]?.error ?? '')
    // Only the first row counts. If it was canceled, that is said even where a reason is known;
    // without a reason the general wording remains.
    return rows[0]?.status === 'canceled' ? stopped : why || failed
  }
  if (kind === 'video') return words?.video ?? 'The video is on its way.'
  return words?.picture ?? 'The picture is on its way.'
}

export function spokenNews(text: string, language: string): string {
  const word = ownWords[language]?.reminder
  // With 'de', "Reminder: tea" becomes "Erinnerung: tea". The lookahead leaves the colon in place,
  // and "Reminders: tea" isn't touched.
  return word ? text.replace(/^Reminder(?=: )/, word) : text
}
