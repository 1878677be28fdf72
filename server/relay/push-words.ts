import { cut, oneLine } from '#rules/text'
import type { Notification } from './push'

/** What a device is told of. Its language is the one that its browser speaks. */
export interface News {
  what: 'reminder' | 'routine' | 'success' | 'failure' | 'empty' | 'question'
  /** In the words of the user, or of a model that has answered them. */
  text: string
  chatId?: string
  approvalId?: string
}

type Words = Record<News['what'] | 'allow' | 'deny', string>

const list = (text: string): Words => {
  const [reminder, routine, success, failure, empty, question, allow, deny] = text.split(' | ')
  return { reminder, routine, success, failure, empty, question, allow, deny } as Words
}

/** Reminder, a routine is due, an answer is there, has failed, came back empty; a question, with its two buttons. */
const languages: Readonly<Record<string, Words>> = {
  en: list(
    'Reminder | It’s time for this | Your answer is ready | That didn’t work | An answer came back empty | May I do this? | Allow | Don’t allow',
  ),
  de: list(
    'Erinnerung | Das steht jetzt an | Deine Antwort ist da | Das hat nicht geklappt | Eine Antwort kam leer zurück | Darf ich das tun? | Erlauben | Nicht erlauben',
  ),
  es: list(
    'Recordatorio | Es hora de esto | Tu respuesta está lista | No ha funcionado | Una respuesta llegó vacía | ¿Puedo hacerlo? | Permitir | No permitir',
  ),
  fr: list(
    'Rappel | C’est l’heure | Ta réponse est prête | Ça n’a pas marché | Une réponse est revenue vide | Puis-je le faire ? | Autoriser | Refuser',
  ),
  it: list(
    'Promemoria | È il momento di questo | La tua risposta è pronta | Non ha funzionato | Una risposta è tornata vuota | Posso farlo? | Consenti | Non consentire',
  ),
  pt: list(
    'Lembrete | Está na hora disto | A tua resposta está pronta | Não funcionou | Uma resposta veio vazia | Posso fazer isto? | Permitir | Não permitir',
  ),
  nl: list(
    'Herinnering | Het is tijd hiervoor | Je antwoord is klaar | Dat is niet gelukt | Een antwoord kwam leeg terug | Mag ik dit doen? | Toestaan | Niet toestaan',
  ),
  pl: list(
    'Przypomnienie | Czas na to | Odpowiedź jest gotowa | To się nie udało | Odpowiedź wróciła pusta | Czy mogę to zrobić? | Zezwól | Nie zezwalaj',
  ),
  tr: list(
    'Hatırlatma | Bunun zamanı geldi | Yanıtın hazır | Bu olmadı | Bir yanıt boş geldi | Bunu yapabilir miyim? | İzin ver | İzin verme',
  ),
  ru: list(
    'Напоминание | Пора | Ответ готов | Не получилось | Ответ пришёл пустым | Можно это сделать? | Разрешить | Не разрешать',
  ),
  zh: list('提醒 | 时间到了 | 你的回答已准备好 | 没有成功 | 收到的回答是空的 | 可以这样做吗？ | 允许 | 不允许'),
  ja: list(
    'リマインダー | 時間です | 回答ができました | うまくいきませんでした | 回答が空でした | 実行してもよいですか？ | 許可 | 許可しない',
  ),
  ko: list(
    '알림 | 할 시간입니다 | 답변이 준비됐어요 | 잘되지 않았어요 | 빈 답변이 왔어요 | 이렇게 해도 될까요? | 허용 | 허용 안 함',
  ),
}

/** A push may hold four thousand bytes, and a sign takes up to three of them. */
const longestText = 600

export function notificationFor({ what, text, chatId = '', approvalId }: News, language: string): Notification {
  const words = languages[language.toLowerCase().split('-')[0]!] ?? languages.en!
  return {
    title: words[what],
    body: cut(oneLine(text), longestText),
    url: chatId ? `#chat=${encodeURIComponent(chatId)}` : '',
    kind: what === 'question' ? 'approval' : what,
    ...(approvalId && {
      approvalId,
      actions: [
        { action: 'allow', title: words.allow },
        { action: 'deny', title: words.deny },
      ],
    }),
  }
}
