/*
 * Puts the English status lines and button labels of a call into the language that latestTongue
 * finds in the messages of the open chat. The chat is read anew with each call of lineWords and
 * nothing is remembered, so the same English text can come back in another language once the
 * conversation changes. Without an open chat an empty list of messages is looked at, and where no
 * language is found the book is asked with an empty string. The English text is the key, so a
 * caller passes the whole line. The book is made once, when the module loads, and lineWords can
 * only be called after that.
 */
import { openChat } from '#core/state'
import { latestTongue } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'

/** The line that tells how the call stands, in the language that is spoken in it. */
export const lineWords = (english: string): string => book(latestTongue(openChat()?.messages ?? []) ?? '', english)

/**
 * One phrase a row, with seven cells parted by "|": English, German, Spanish, French, Italian,
 * Portuguese, Chinese. The order of the cells is the same in each row, so a new phrase needs all
 * seven in this order, and no text may contain a "|" itself. The microphone rows repeat in their
 * first cell what micFailText72 in microphone.ts can return, down to the long dash and the curly
 * apostrophe in "browser’s". Whoever rewords a line there must change it here too: for a refusal
 * inside the app, for example, it returns "The microphone is blocked — allow it in the app
 * settings and try again.", which stands here as a row of its own.
 */
const book = phraseBook(`
Connecting… | Verbinde… | Conectando… | Connexion… | Mi collego… | Conectando… | 正在连接…
Reconnecting… | Verbinde neu… | Reconectando… | Reconnexion… | Mi ricollego… | Reconectando… | 正在重新连接…
Listening… | Ich höre zu… | Te escucho… | Je t'écoute… | Ti ascolto… | Ouvindo… | 正在听…
Thinking… | Ich denke nach… | Pensando… | Je réfléchis… | Sto pensando… | Pensando… | 正在思考…
Speaking… | Ich spreche… | Hablando… | Je parle… | Sto parlando… | Falando… | 正在说话…
No answer came back — tap the mic to try again. | Es kam keine Antwort. Tipp auf das Mikrofon, um es noch einmal zu versuchen. | No llegó respuesta. Toca el micrófono para intentarlo otra vez. | Pas de réponse. Touche le micro pour réessayer. | Nessuna risposta. Tocca il microfono per riprovare. | Não veio resposta. Toque no microfone para tentar de novo. | 没有收到回答。点按麦克风再试一次。
The microphone is blocked — allow it in the browser’s site settings and try again. | Das Mikrofon ist gesperrt. Erlaube es in den Einstellungen des Browsers für diese Seite und versuch es noch einmal. | El micrófono está bloqueado. Permítelo en los ajustes del navegador para este sitio e inténtalo otra vez. | Le micro est bloqué. Autorise-le dans les réglages du navigateur pour ce site, puis réessaie. | Il microfono è bloccato. Consentilo nelle impostazioni del browser per questo sito e riprova. | O microfone está bloqueado. Permita-o nas configurações do navegador para este site e tente de novo. | 麦克风被阻止。请在浏览器的网站设置中允许，然后再试一次。
The microphone is blocked — allow it in the app settings and try again. | Das Mikrofon ist gesperrt. Erlaube es in den Einstellungen der App und versuch es noch einmal. | El micrófono está bloqueado. Permítelo en los ajustes de la aplicación e inténtalo otra vez. | Le micro est bloqué. Autorise-le dans les réglages de l'application, puis réessaie. | Il microfono è bloccato. Consentilo nelle impostazioni dell'app e riprova. | O microfone está bloqueado. Permita-o nas configurações do aplicativo e tente de novo. | 麦克风被阻止。请在应用设置中允许，然后再试一次。
No microphone was found on this device — type in the call box instead. | An diesem Gerät ist kein Mikrofon. Schreib stattdessen unten ins Feld. | No hay micrófono en este dispositivo. Escribe abajo en el campo. | Aucun micro sur cet appareil. Écris plutôt dans le champ en bas. | Nessun microfono su questo dispositivo. Scrivi nel campo in basso. | Nenhum microfone neste dispositivo. Escreva no campo abaixo. | 此设备上没有麦克风。请在下方输入。
The microphone is busy with another app — close it and tap the mic to try again. | Eine andere App benutzt das Mikrofon. Schließ sie und tipp auf das Mikrofon. | Otra aplicación usa el micrófono. Ciérrala y toca el micrófono. | Une autre application utilise le micro. Ferme-la et touche le micro. | Un'altra app usa il microfono. Chiudila e tocca il microfono. | Outro aplicativo está usando o microfone. Feche-o e toque no microfone. | 另一个应用正在使用麦克风。请关闭它，然后点按麦克风。
This browser cannot open the microphone — type in the call box instead. | Dieser Browser kann das Mikrofon nicht öffnen. Schreib stattdessen unten ins Feld. | Este navegador no puede abrir el micrófono. Escribe abajo en el campo. | Ce navigateur ne peut pas ouvrir le micro. Écris plutôt dans le champ en bas. | Questo browser non può aprire il microfono. Scrivi nel campo in basso. | Este navegador não consegue abrir o microfone. Escreva no campo abaixo. | 此浏览器无法打开麦克风。请在下方输入。
The microphone had a problem — type in the call box instead. | Mit dem Mikrofon stimmt etwas nicht. Schreib stattdessen unten ins Feld. | Hay un problema con el micrófono. Escribe abajo en el campo. | Le micro a un problème. Écris plutôt dans le champ en bas. | C'è un problema con il microfono. Scrivi nel campo in basso. | Há um problema com o microfone. Escreva no campo abaixo. | 麦克风出了问题。请在下方输入。
Go ahead | Sprechen | Hablar | Parler | Parla | Falar | 请说
Voice is paused | Das Gespräch ist angehalten | La llamada está en pausa | L'appel est en pause | La chiamata è in pausa | A chamada está em pausa | 通话已暂停
Resume | Weiter | Continuar | Reprendre | Riprendi | Continuar | 继续
Try again | Noch einmal versuchen | Intentarlo otra vez | Réessayer | Riprova | Tentar de novo | 再试一次
`)
