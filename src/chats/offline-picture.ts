/*
 * Answers a picture question with the model on the device and writes the outcome into the chat.
 * The request waits in `message.smolvlm`; success turns that same message into the answer, while
 * failure leaves it as it is and appends a note in the language of the chat. Either way the chat
 * is saved at the end.
 */
import { appendChatMessage20 } from '#chats/message'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { latestTongue } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'

/** Has the small model of this device look at a picture that nobody could see. Its words take the place of the failed answer. */
export async function lookOffline(chat: Chat, message: Message): Promise<void> {
  const { images, question = '' } = message.smolvlm ?? {}
  // Success deletes `smolvlm`, so a later call for the same message stops here and cannot
  // overwrite the answer.
  if (!images) return
  const answer = await guard('Answering on the device', () => late.visionOnDevice(images, question), undefined)
  // The fallback `undefined` handed to `guard` and a result that isn't `ok` both lead to the
  // failure branch.
  if (answer?.ok) {
    message.content = answer.text
    // What was said before, and that nothing was, holds no longer.
    for (const former of ['smolvlm', 'bareText', 'failure'] as const) delete message[former]
  } else {
    // The message keeps its `smolvlm`, so the pictures and the question are still there for
    // another try.
    appendChatMessage20(chat, {
      role: 'assistant',
      content: lineIn(
        latestTongue(chat.messages) ?? '',
        'The offline model could not run on this device. Tap the download button above to try again, or tap Regenerate on the message above and I will answer it online instead.',
      ),
      ts: Date.now(),
    })
  }
  save(chat)
}

/**
 * The first column repeats the English sentence passed to `lineIn` word for word, so change both
 * together.
 */
const lineIn = phraseBook(`
The offline model could not run on this device. Tap the download button above to try again, or tap Regenerate on the message above and I will answer it online instead. | Das Modell ließ sich auf diesem Gerät nicht ausführen. Tipp oben noch einmal auf den Knopf zum Herunterladen, oder lass die Nachricht darüber neu beantworten, dann antworte ich online. | El modelo no ha podido funcionar en este dispositivo. Toca otra vez el botón de descarga de arriba, o pide una nueva respuesta al mensaje anterior y respondo en línea. | Le modèle n'a pas pu fonctionner sur cet appareil. Touche de nouveau le bouton de téléchargement ci-dessus, ou demande une nouvelle réponse au message précédent et je réponds en ligne. | Il modello non ha potuto funzionare su questo dispositivo. Tocca di nuovo il pulsante per scaricarlo qui sopra, o fai rispondere di nuovo al messaggio precedente e rispondo online. | O modelo não pôde funcionar neste dispositivo. Toque de novo no botão de baixar acima, ou peça uma nova resposta à mensagem anterior e eu respondo online. | 离线模型无法在此设备上运行。请再点一次上面的下载按钮，或让上面的消息重新回答，我会在线回答。
`)
