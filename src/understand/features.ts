import { connState76, isAnythingConnected } from '#connectors/records'
import { late } from '#core/late'
import { isAble } from '#models/abilities'
import { ordersChangeThere } from '#rules/asks/service-asks'
import { anyOf } from '#rules/phrases'
import { canBuild, maySpeakOfBuild } from '#understand/build-words'
import { mayOrderCommand } from '#understand/commands'
import { maySendMail } from '#understand/mail-words'
import { maySpeakOfRecords } from '#understand/record-words'
import { maySpeakOfReminders } from '#understand/reminder-words'

interface Feature {
  /** The room that does it has been built. */
  isThere(): unknown
  /** One word too many costs a call; a missing one loses the request. */
  words: Pick<RegExp, 'test'>
  /** It's asked for in these words or not at all. */
  isPlain?: true
}

const feature = (isThere: Feature['isThere'], words: string): Feature => ({ isThere, words: anyOf(words, 'i') })
const always = () => true

/**
 * A short message with one of these words may ask for a feature, so a model reads it first: a long question, for which a
 * model on the user's machine needs up to a minute. So only the words of features that are there count.
 */
const features: readonly Feature[] = [
  feature(
    always,
    `your name, your new name, call you, name you, rename you, rename yourself, call yourself, dance, dein name, deinen namen, heißt du,
    du heißt, nenne dich, nenn dich, tu nombre, te llamas, llamarte, te llamaré, ton nom, t'appelles, t'appeler`,
  ),
  { isThere: () => isAble('reminders'), words: { test: maySpeakOfReminders }, isPlain: true },
  { isThere: () => connState76('gmail') === 'connected', words: { test: maySendMail }, isPlain: true },
  feature(() => late.undoLastEdit20, 'undo, revert'),
  { isThere: canBuild, words: { test: maySpeakOfBuild }, isPlain: true },
  { isThere: () => isAble('commands'), words: { test: mayOrderCommand }, isPlain: true },
  feature(() => late.newestLiveBrowserMsg20, 'open, browser, tab'),
  feature(
    () => late.answerVaultQuery20,
    `my password, my passwords, my login, my logins, my credentials, saved password, saved passwords, saved login, saved logins, login vault,
    mein passwort, meine passwörter, mein login, meine logins, meine zugangsdaten, gespeicherten passwörter, gespeicherten logins, mi contraseña,
    mis contraseñas, mis credenciales, mon mot de passe, mes mots de passe, mes identifiants, 我的密码, 保存的密码, 我的账号`,
  ),
  feature(() => late.apiServices88List, 'key, api, model, connect, connected'),
  // What is only to be read there, the answering model looks up by itself.
  { isThere: () => isAnythingConnected() && isAble('services'), words: { test: ordersChangeThere }, isPlain: true },
  feature(
    isAnythingConnected,
    'disconnect, unlink, always allow, verbindung trennen, immer erlauben, desconecta, déconnecte, 断开',
  ),
  { isThere: always, words: anyOf('qr, qr-code, 二维码', 'i'), isPlain: true },
  { isThere: always, words: { test: maySpeakOfRecords }, isPlain: true },
  feature(() => late.bindDictation105, 'podcast, episode, voice, aloud, transcribe'),
]

export function maySpeakOfFeature(text: string): boolean {
  return features.some(({ isThere, words }) => isThere() && words.test(text))
}

/** Without any, whatever a message asks for comes to an answer in words. */
export function hasFeatures(): boolean {
  return features.some(({ isThere, isPlain }) => isThere !== always && !isPlain && isThere())
}

const changes = anyOf(
  `change, edit, replace, fix, correct, rename, add, insert, remove, delete, update, translate, rewrite, sort, fill, swap, move,
  ändere, ändern, ersetze, ersetzen, korrigiere, füge, ergänze, entferne, lösche, benenne, übersetze, aktualisiere, tausche,
  cambia, reemplaza, corrige, añade, agrega, elimina, quita, borra, traduce, actualiza, remplace, ajoute, supprime, enlève,
  traduis, renomme, mets, modifie, sostituisci, correggi, aggiungi, rimuovi, traduci, modifica, muda, mude, altere, altera,
  substitua, corrija, adicione, remova, traduza, verander, vervang, voeg, verwijder, vertaal, zmień, zamień, popraw, dodaj,
  usuń, değiştir, düzelt, ekle, sil, измени, замени, исправь, добавь, удали, переведи, зміни, غير, عدل, استبدل, أضف, احذف`,
  'i',
)
/** Without spaces between words, an edge of ASCII is no edge. */
const changesInOtherScripts =
  /[改换換]|添加|加上|删|刪|翻译|翻譯|変更|変え|直し|修正|追加|削除|바꿔|바꾸|수정|추가|삭제|고쳐|बदल/

/** Where a chat holds files, such a word may be an order to change one. */
export function speaksOfChange(text: string): boolean {
  return changes.test(text) || changesInOtherScripts.test(text)
}
