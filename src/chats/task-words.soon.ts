/*
 * Holds short labels for working in a browser and for how far a task has come, in seven languages,
 * as one text that phraseBook turns into a PhraseBook when the module loads. Each row is one
 * phrase: English first, then German, Spanish, French, Italian, Portuguese and Chinese.
 */
import { type PhraseBook, phraseBook } from '#rules/language/phrase-book'

export const book: PhraseBook = phraseBook(`
Open browser | Browser öffnen | Abrir el navegador | Ouvrir le navigateur | Apri il browser | Abrir o navegador | 打开浏览器
Switch to Vexora’s browser | Zu Vexoras Browser wechseln | Pasar al navegador de Vexora | Passer au navigateur de Vexora | Passa al browser di Vexora | Mudar para o navegador do Vexora | 切换到 Vexora 的浏览器
Sign in with saved login | Mit gespeicherter Anmeldung anmelden | Entrar con los datos guardados | Se connecter avec l'identifiant enregistré | Accedi con i dati salvati | Entrar com o login salvo | 用已保存的信息登录
I've done it — continue | Erledigt, weiter | Hecho, continuar | C'est fait, continuer | Fatto, continua | Pronto, continuar | 完成了，继续
Stop | Anhalten | Parar | Arrêter | Ferma | Parar | 停止
Build from this | Daraus etwas bauen | Construir a partir de esto | En construire quelque chose | Costruisci da qui | Construir a partir disto | 据此构建
Save as document | Als Dokument speichern | Guardar como documento | Enregistrer en document | Salva come documento | Salvar como documento | 保存为文档
Close browser | Browser schließen | Cerrar el navegador | Fermer le navigateur | Chiudi il browser | Fechar o navegador | 关闭浏览器
Add | Hinzufügen | Añadir | Ajouter | Aggiungi | Adicionar | 添加
Sign in to <1> | Anmelden bei <1> | Entrar en <1> | Se connecter à <1> | Accedi a <1> | Entrar em <1> | 登录 <1>
Done | Fertig | Hecho | Terminé | Fatto | Pronto | 已完成
Completed | Fertig | Hecho | Terminé | Fatto | Pronto | 已完成
Partly done | Teilweise erledigt | Hecho en parte | Fait en partie | Fatto in parte | Feito em parte | 部分完成
Couldn’t finish | Nicht zu Ende gebracht | Sin terminar | Pas terminé | Non finito | Não concluído | 未能完成
Browser closed | Browser geschlossen | Navegador cerrado | Navigateur fermé | Browser chiuso | Navegador fechado | 浏览器已关闭
Waiting for you | Wartet auf dich | Te espera | T'attend | Ti aspetta | Esperando você | 等待你操作
Working… | Bei der Arbeit… | Trabajando… | En cours… | Al lavoro… | Trabalhando… | 进行中…
Opening… | Öffnet sich… | Abriendo… | Ouverture… | Si apre… | Abrindo… | 正在打开…
Opened | Geöffnet | Abierta | Ouverte | Aperta | Aberta | 已打开
Couldn’t open | Ließ sich nicht öffnen | No se pudo abrir | Pas pu s'ouvrir | Non si è aperta | Não abriu | 无法打开
✓ Verified on <1> | ✓ Auf <1> geprüft | ✓ Comprobado en <1> | ✓ Vérifié sur <1> | ✓ Verificato su <1> | ✓ Verificado em <1> | ✓ 已在 <1> 上核实
`)
