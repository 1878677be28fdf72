import type { Failure } from '#models/types'
import { tongueOf } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'

interface Line {
  content: string
  failure: Failure
}

/** For a turn that has come to nothing, and can be run again as it was. */
export const unfinished = (said: string): Line => ({
  content: book(
    tongueOf(said),
    'That answer could not come through. Press the button below, and I’ll answer it again.',
  ),
  failure: { kind: 'interrupted' },
})

/** For one that a fault of the app has ended. */
export const broken = (said: string): Line => ({
  content: book(tongueOf(said), 'That answer could not come through: something broke on the way. Try again.'),
  failure: { kind: 'fault' },
})

const book = phraseBook(`
That answer could not come through. Press the button below, and I’ll answer it again. | Diese Antwort ist nicht angekommen. Drück auf den Knopf darunter, dann antworte ich noch einmal. | Esta respuesta no ha llegado. Pulsa el botón de abajo y respondo otra vez. | Cette réponse n'est pas arrivée. Appuie sur le bouton ci-dessous et je réponds de nouveau. | Questa risposta non è arrivata. Premi il pulsante qui sotto e rispondo di nuovo. | Esta resposta não chegou. Toque no botão abaixo e eu respondo de novo. | 这条回答没有送达。按下面的按钮，我会重新回答。
That answer could not come through: something broke on the way. Try again. | Diese Antwort ist nicht angekommen: Unterwegs ist etwas schiefgegangen. Versuch es noch einmal. | Esta respuesta no ha llegado: algo ha fallado por el camino. Inténtalo otra vez. | Cette réponse n'est pas arrivée : quelque chose a échoué en route. Réessaie. | Questa risposta non è arrivata: qualcosa è andato storto. Riprova. | Esta resposta não chegou: algo falhou no caminho. Tente de novo. | 这条回答没有送达：途中出了问题。请再试一次。
`)
