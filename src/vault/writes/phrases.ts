/*
 * Translates the fixed phrases on the cards of changes by looking them up in one table written as
 * text. When the module loads, each line is split into its English phrase, which becomes the key,
 * and the six others, which are kept as a list. `phraseIn` finds the list by the English phrase
 * and the place in it by the tongue. The key must match to the last character: the warning of
 * `deleteFile` in the GitHub rows is such a key, dash included, and rewording it there alone would
 * leave it in English on every card.
 */
import { listed } from '#rules/phrases'

/** What stands on the cards of changes, in English and then in German, Spanish, French, Italian, Portuguese and Chinese. */
const phrases = `
Add an event | Termin eintragen | Añadir una cita | Ajouter un rendez-vous | Aggiungere un impegno | Adicionar um compromisso | 添加日程
Change an event | Termin ändern | Cambiar una cita | Modifier un rendez-vous | Modificare un impegno | Alterar um compromisso | 更改日程
Delete an event | Termin löschen | Borrar una cita | Supprimer un rendez-vous | Cancellare un impegno | Apagar um compromisso | 删除日程
Upload a file to Drive | Datei in Drive ablegen | Subir un archivo a Drive | Envoyer un fichier dans Drive | Caricare un file su Drive | Enviar um arquivo ao Drive | 上传文件到 Drive
Upload a file | Datei hochladen | Subir un archivo | Envoyer un fichier | Caricare un file | Enviar um arquivo | 上传文件
Copy a file | Datei kopieren | Copiar un archivo | Copier un fichier | Copiare un file | Copiar um arquivo | 复制文件
Rename a file | Datei umbenennen | Renombrar un archivo | Renommer un fichier | Rinominare un file | Renomear um arquivo | 重命名文件
Create a folder | Ordner anlegen | Crear una carpeta | Créer un dossier | Creare una cartella | Criar uma pasta | 新建文件夹
Comment on a file | Datei kommentieren | Comentar un archivo | Commenter un fichier | Commentare un file | Comentar um arquivo | 评论文件
Create an issue | Issue anlegen | Crear un issue | Créer une issue | Creare una issue | Criar uma issue | 新建 issue
Change an issue | Issue ändern | Cambiar un issue | Modifier une issue | Modificare una issue | Alterar uma issue | 更改 issue
Comment on an issue | Issue kommentieren | Comentar un issue | Commenter une issue | Commentare una issue | Comentar uma issue | 评论 issue
Add a comment | Kommentar schreiben | Añadir un comentario | Ajouter un commentaire | Aggiungere un commento | Adicionar um comentário | 添加评论
Add a sub-issue | Unter-Issue hinzufügen | Añadir un subissue | Ajouter une sous-issue | Aggiungere una sotto-issue | Adicionar uma subissue | 添加子 issue
Open a pull request | Pull Request öffnen | Abrir un pull request | Ouvrir une pull request | Aprire una pull request | Abrir um pull request | 新建 pull request
Change a pull request | Pull Request ändern | Cambiar un pull request | Modifier une pull request | Modificare una pull request | Alterar um pull request | 更改 pull request
Merge a pull request | Pull Request zusammenführen | Fusionar un pull request | Fusionner une pull request | Unire una pull request | Mesclar um pull request | 合并 pull request
Bring a pull request up to date | Pull Request auf den neuesten Stand bringen | Actualizar un pull request | Mettre à jour une pull request | Aggiornare una pull request | Atualizar um pull request | 更新 pull request
Review a pull request | Pull Request begutachten | Revisar un pull request | Relire une pull request | Revisionare una pull request | Revisar um pull request | 审查 pull request
Comment on a line | Zeile kommentieren | Comentar una línea | Commenter une ligne | Commentare una riga | Comentar uma linha | 评论一行代码
Ask Copilot for a review | Copilot um eine Durchsicht bitten | Pedir una revisión a Copilot | Demander une relecture à Copilot | Chiedere una revisione a Copilot | Pedir uma revisão ao Copilot | 请 Copilot 审查
Give an issue to Copilot | Issue an Copilot geben | Dar un issue a Copilot | Confier une issue à Copilot | Affidare una issue a Copilot | Passar uma issue ao Copilot | 把 issue 交给 Copilot
Create a branch | Branch anlegen | Crear una rama | Créer une branche | Creare un branch | Criar um branch | 新建分支
Save a file | Datei speichern | Guardar un archivo | Enregistrer un fichier | Salvare un file | Salvar um arquivo | 保存文件
Push files | Dateien hochladen | Subir archivos | Pousser des fichiers | Inviare file | Enviar arquivos | 推送文件
Delete a file | Datei löschen | Borrar un archivo | Supprimer un fichier | Cancellare un file | Apagar um arquivo | 删除文件
Create a repository | Repository anlegen | Crear un repositorio | Créer un dépôt | Creare un repository | Criar um repositório | 新建仓库
Fork a repository | Repository forken | Bifurcar un repositorio | Forker un dépôt | Fare il fork di un repository | Fazer fork de um repositório | 派生仓库
Add text | Text einfügen | Añadir texto | Ajouter du texte | Aggiungere testo | Adicionar texto | 添加文字
Add text to the end | Text ans Ende setzen | Añadir texto al final | Ajouter du texte à la fin | Aggiungere testo alla fine | Adicionar texto ao final | 在末尾添加文字
Add text to a page | Text auf eine Seite schreiben | Añadir texto a una página | Ajouter du texte à une page | Aggiungere testo a una pagina | Adicionar texto a uma página | 在页面添加文字
Replace text | Text ersetzen | Reemplazar texto | Remplacer du texte | Sostituire testo | Substituir texto | 替换文字
Create a document | Dokument anlegen | Crear un documento | Créer un document | Creare un documento | Criar um documento | 新建文档
Create a presentation | Präsentation anlegen | Crear una presentación | Créer une présentation | Creare una presentazione | Criar uma apresentação | 新建演示文稿
Create a page | Seite anlegen | Crear una página | Créer une page | Creare una pagina | Criar uma página | 新建页面
Comment on a page | Seite kommentieren | Comentar una página | Commenter une page | Commentare una pagina | Comentar uma página | 评论页面
Add a tab | Tabellenblatt hinzufügen | Añadir una pestaña | Ajouter un onglet | Aggiungere un foglio | Adicionar uma aba | 添加工作表
Add rows to a sheet | Zeilen in eine Tabelle eintragen | Añadir filas a una hoja | Ajouter des lignes à une feuille | Aggiungere righe a un foglio | Adicionar linhas a uma planilha | 在表格中添加行
Update sheet values | Werte in einer Tabelle ändern | Cambiar valores de una hoja | Modifier des valeurs d'une feuille | Modificare valori di un foglio | Alterar valores de uma planilha | 更改表格中的值
Add a task | Aufgabe hinzufügen | Añadir una tarea | Ajouter une tâche | Aggiungere un’attività | Adicionar uma tarefa | 添加任务
Change a task | Aufgabe ändern | Cambiar una tarea | Modifier une tâche | Modificare un’attività | Alterar uma tarefa | 更改任务
Complete a task | Aufgabe abhaken | Completar una tarea | Terminer une tâche | Completare un’attività | Concluir uma tarefa | 完成任务
Comment on a task | Aufgabe kommentieren | Comentar una tarea | Commenter une tâche | Commentare un’attività | Comentar uma tarefa | 评论任务
Delete a task | Aufgabe löschen | Borrar una tarea | Supprimer une tâche | Cancellare un’attività | Apagar uma tarefa | 删除任务
Plan a meeting | Treffen planen | Planear una reunión | Planifier une réunion | Pianificare una riunione | Planejar uma reunião | 安排会议
Change a meeting | Treffen ändern | Cambiar una reunión | Modifier une réunion | Modificare una riunione | Alterar uma reunião | 更改会议
Delete a meeting | Treffen löschen | Borrar una reunión | Supprimer une réunion | Cancellare una riunione | Apagar uma reunião | 删除会议
Publish a post | Beitrag veröffentlichen | Publicar una entrada | Publier un post | Pubblicare un post | Publicar um post | 发布帖子
Publish a story | Story veröffentlichen | Publicar una historia | Publier une story | Pubblicare una storia | Publicar um story | 发布快拍
Publish a post later | Beitrag später veröffentlichen | Publicar una entrada más tarde | Publier un post plus tard | Pubblicare un post più tardi | Publicar um post mais tarde | 稍后发布帖子
Publish a story later | Story später veröffentlichen | Publicar una historia más tarde | Publier une story plus tard | Pubblicare una storia più tardi | Publicar um story mais tarde | 稍后发布快拍
Finish a post | Beitrag fertigstellen | Terminar una entrada | Terminer un post | Completare un post | Concluir um post | 完成帖子
Change post settings | Einstellungen eines Beitrags ändern | Cambiar los ajustes de una entrada | Modifier les réglages d'un post | Modificare le impostazioni di un post | Alterar as configurações de um post | 更改帖子设置
Send an Instagram message | Instagram-Nachricht senden | Enviar un mensaje de Instagram | Envoyer un message Instagram | Inviare un messaggio Instagram | Enviar uma mensagem no Instagram | 发送 Instagram 消息
Send a mail | Mail senden | Enviar un correo | Envoyer un e-mail | Inviare un’e-mail | Enviar um e-mail | 发送邮件
Publish a Page post | Beitrag auf der Seite veröffentlichen | Publicar en la página | Publier sur la page | Pubblicare sulla pagina | Publicar na página | 在主页发布帖子
Schedule a Page post | Beitrag für die Seite planen | Programar una entrada de la página | Programmer un post de la page | Programmare un post della pagina | Programar um post da página | 定时发布主页帖子
Publish a Page photo | Foto auf der Seite veröffentlichen | Publicar una foto en la página | Publier une photo sur la page | Pubblicare una foto sulla pagina | Publicar uma foto na página | 在主页发布照片
Schedule a Page photo | Foto für die Seite planen | Programar una foto de la página | Programmer une photo de la page | Programmare una foto della pagina | Programar uma foto da página | 定时发布主页照片
Publish a Page video | Video auf der Seite veröffentlichen | Publicar un vídeo en la página | Publier une vidéo sur la page | Pubblicare un video sulla pagina | Publicar um vídeo na página | 在主页发布视频
Publish a Page Reel | Reel auf der Seite veröffentlichen | Publicar un Reel en la página | Publier un Reel sur la page | Pubblicare un Reel sulla pagina | Publicar um Reel na página | 在主页发布 Reels
Publish a Page photo story | Foto-Story der Seite veröffentlichen | Publicar una historia con foto | Publier une story photo | Pubblicare una storia con foto | Publicar um story com foto | 发布主页照片快拍
Publish a Page video story | Video-Story der Seite veröffentlichen | Publicar una historia con vídeo | Publier une story vidéo | Pubblicare una storia con video | Publicar um story com vídeo | 发布主页视频快拍
Edit a Page post | Beitrag der Seite ändern | Editar una entrada de la página | Modifier un post de la page | Modificare un post della pagina | Editar um post da página | 编辑主页帖子
Add a reaction | Reaktion hinzufügen | Añadir una reacción | Ajouter une réaction | Aggiungere una reazione | Adicionar uma reação | 添加回应
Remove a reaction | Reaktion entfernen | Quitar una reacción | Retirer une réaction | Togliere una reazione | Remover uma reação | 移除回应
Send a Messenger message | Messenger-Nachricht senden | Enviar un mensaje de Messenger | Envoyer un message Messenger | Inviare un messaggio Messenger | Enviar uma mensagem no Messenger | 发送 Messenger 消息
Send a Messenger message with a file | Messenger-Nachricht mit Datei senden | Enviar un mensaje de Messenger con un archivo | Envoyer un message Messenger avec un fichier | Inviare un messaggio Messenger con un file | Enviar uma mensagem no Messenger com um arquivo | 发送带文件的 Messenger 消息
Trigger an IFTTT event | IFTTT-Ereignis auslösen | Activar un evento de IFTTT | Déclencher un événement IFTTT | Attivare un evento IFTTT | Acionar um evento do IFTTT | 触发 IFTTT 事件
This cannot be undone. | Das lässt sich nicht rückgängig machen. | Esto no se puede deshacer. | C'est irréversible. | Non si può annullare. | Isto não pode ser desfeito. | 此操作无法撤销。
This deletes the file from the branch — only the git history keeps it. | Die Datei verschwindet aus dem Branch und bleibt nur in der Git-Historie. | El archivo desaparece de la rama y solo queda en el historial de git. | Le fichier disparaît de la branche et ne reste que dans l'historique git. | Il file sparisce dal branch e resta solo nella cronologia di git. | O arquivo sai do branch e fica apenas no histórico do git. | 文件将从分支中删除，只保留在 git 历史中。
This replaces the values that stand there — the old ones are lost. | Die Werte, die dort stehen, werden ersetzt und gehen verloren. | Sustituye los valores que hay, y los antiguos se pierden. | Les valeurs présentes sont remplacées et perdues. | Sostituisce i valori presenti, e quelli vecchi vanno persi. | Substitui os valores que estão lá, e os antigos se perdem. | 将替换现有的值，旧值会丢失。
Title | Titel | Título | Titre | Titolo | Título | 标题
Text | Text | Texto | Texte | Testo | Texto | 文字
File | Datei | Archivo | Fichier | File | Arquivo | 文件
From | Von | De | De | Da | De | 来自
State | Stand | Estado | État | Stato | Estado | 状态
Labels | Labels | Etiquetas | Étiquettes | Etichette | Etiquetas | 标签
Assignees | Zuständig | Responsables | Responsables | Assegnatari | Responsáveis | 负责人
Replace with | Ersetzen durch | Sustituir por | Remplacer par | Sostituire con | Substituir por | 替换为
Contents | Inhalt | Contenido | Contenu | Contenuto | Conteúdo | 内容
Notes | Notizen | Notas | Notes | Note | Notas | 备注
Due | Fällig | Vence | Échéance | Scadenza | Prazo | 截止
Files | Dateien | Archivos | Fichiers | File | Arquivos | 文件
Rows | Zeilen | Filas | Lignes | Righe | Linhas | 行
Location | Ort | Lugar | Lieu | Luogo | Local | 地点
Description | Beschreibung | Descripción | Description | Descrizione | Descrição | 说明
Subject | Betreff | Asunto | Objet | Oggetto | Assunto | 主题
Duration (minutes) | Dauer (Minuten) | Duración (minutos) | Durée (minutes) | Durata (minuti) | Duração (minutos) | 时长（分钟）
the repo (owner/repo) | das Repository (owner/repo) | el repositorio (owner/repo) | le dépôt (owner/repo) | il repository (owner/repo) | o repositório (owner/repo) | 仓库 (owner/repo)
the issue or PR number | die Nummer des Issues oder Pull Requests | el número del issue o PR | le numéro de l'issue ou de la PR | il numero della issue o PR | o número da issue ou PR | issue 或 PR 的编号
a title | einen Titel | un título | un titre | un titolo | um título | 标题
the text | den Text | el texto | le texte | il testo | o texto | 文字
the document | das Dokument | el documento | le document | il documento | o documento | 文档
the task list | die Aufgabenliste | la lista de tareas | la liste de tâches | l’elenco delle attività | a lista de tarefas | 任务列表
the task | die Aufgabe | la tarea | la tâche | l’attività | a tarefa | 任务
the issue | das Issue | el issue | l'issue | la issue | a issue | issue
the page it belongs to | die Seite, zu der es gehört | la página a la que pertenece | la page dont elle dépend | la pagina a cui appartiene | a página a que pertence | 所属页面
the domain | die Domain | el dominio | le domaine | il dominio | o domínio | 域名
when it is | wann es ist | cuándo es | la date et l'heure | quando è | quando é | 时间
which event | welchen Termin | qué cita | quel rendez-vous | quale impegno | qual compromisso | 哪个日程
which container that was | welcher Container das war | qué contenedor era | de quel conteneur il s'agit | quale contenitore era | qual contêiner era | 是哪个容器
what to change | was geändert werden soll | qué hay que cambiar | ce qu'il faut changer | che cosa cambiare | o que mudar | 要改什么
`

/**
 * The order here must be that of the columns after the English one, because a tongue's place in
 * this list is used as the place in the row. For "fr" and "Title" the place is 2, and the row's
 * list, "Titel", "Título", "Titre" and so on, gives "Titre" there. Swapping two codes would swap
 * two languages without any error. English is not in the list: its place comes out as -1, nothing
 * is found there, and the phrase is returned as it came. A new language needs its code at the end
 * here and a further column in each line.
 */
const tongues = listed('de, es, fr, it, pt, zh')

/**
 * Trimming removes the line breaks at both ends of the text, which would otherwise become rows
 * with an empty key. Cells are parted by a bar with a space on either side, so both spaces matter:
 * without them two cells run together and the later ones move up by one language. If two lines
 * begin with the same English phrase, the later one wins. A row that is too short falls back to
 * English for the languages it lacks, but a cell left empty in the middle would come back as an
 * empty text, as only a missing cell is replaced.
 */
const rows = new Map(
  phrases
    .trim()
    .split('\n')
    .map((line) => line.split(' | '))
    .map(([english = '', ...others]) => [english, others]),
)

/** As it is, where it has no words in that language. */
export const phraseIn = (tongue: string, english: string): string =>
  rows.get(english)?.[tongues.indexOf(tongue)] ?? english
