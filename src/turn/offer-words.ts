import { type PhraseBook, phraseBook } from '#rules/language/phrase-book'

/** What stands on the buttons for an order that was understood and not carried out. */
export const offerIn: PhraseBook = phraseBook(`
Shall I do this for you? | Soll ich das für dich machen? | ¿Lo hago por ti? | Je le fais pour toi ? | Lo faccio per te? | Faço isso para você? | 要我替你做吗？
Read it aloud | Vorlesen | Leerlo en voz alta | Le lire à voix haute | Leggilo ad alta voce | Ler em voz alta | 朗读
Be silent | Still sein | Callar | Se taire | Fai silenzio | Ficar em silêncio | 停止朗读
Change the voice | Stimme ändern | Cambiar la voz | Changer la voix | Cambia la voce | Mudar a voz | 更换声音
Publish it | Veröffentlichen | Publicarlo | Le publier | Pubblicalo | Publicar | 发布
Take it down | Nicht mehr veröffentlichen | Retirarlo | Le retirer | Toglilo | Tirar do ar | 撤下
Make the episode | Folge machen | Crear el episodio | Créer l'épisode | Crea l’episodio | Criar o episódio | 制作节目
Open it | Öffnen | Abrirlo | L'ouvrir | Aprilo | Abrir | 打开
Do it on the page | Auf der Seite machen | Hacerlo en la página | Le faire sur la page | Fallo sulla pagina | Fazer na página | 在页面上执行
Clear the list | Liste leeren | Vaciar la lista | Vider la liste | Svuota l’elenco | Limpar a lista | 清空列表
Change it there | Dort ändern | Cambiarlo allí | Le changer là-bas | Cambialo lì | Mudar lá | 在那里更改
Remove the model | Modell entfernen | Quitar el modelo | Retirer le modèle | Togli il modello | Remover o modelo | 移除模型
Use the model | Modell verwenden | Usar el modelo | Utiliser le modèle | Usa il modello | Usar o modelo | 使用该模型
Change the photo | Foto ändern | Cambiar la foto | Modifier la photo | Modifica la foto | Alterar a foto | 修改照片
Change the file | Datei ändern | Cambiar el archivo | Modifier le fichier | Modifica il file | Alterar o arquivo | 修改文件
Join the files | Dateien zusammenfügen | Unir los archivos | Réunir les fichiers | Unisci i file | Juntar os arquivos | 合并文件
Make the file smaller | Datei verkleinern | Reducir el archivo | Alléger le fichier | Rimpicciolisci il file | Reduzir o arquivo | 缩小文件
Pack the files | Dateien packen | Comprimir los archivos | Archiver les fichiers | Comprimi i file | Compactar os arquivos | 打包文件
Change the look | Aussehen ändern | Cambiar el aspecto | Changer l'apparence | Cambia l’aspetto | Mudar a aparência | 更改外观
Look on your server | Auf deinem Server nachsehen | Mirar en tu servidor | Regarder sur ton serveur | Guarda sul tuo server | Ver no seu servidor | 在服务器上查找
Take that name | Diesen Namen annehmen | Tomar ese nombre | Prendre ce nom | Prendi quel nome | Usar esse nome | 使用这个名字
Move the reminder | Erinnerung verschieben | Mover el recordatorio | Déplacer le rappel | Sposta il promemoria | Mover o lembrete | 更改提醒时间
Mark it done | Als erledigt markieren | Marcarlo como hecho | Le marquer comme fait | Segnalo come fatto | Marcar como feito | 标记为完成
Pause the reminder | Erinnerung pausieren | Pausar el recordatorio | Mettre le rappel en pause | Metti in pausa il promemoria | Pausar o lembrete | 暂停提醒
Delete the reminder | Erinnerung löschen | Borrar el recordatorio | Supprimer le rappel | Cancella il promemoria | Apagar o lembrete | 删除提醒
Change the reminder | Erinnerung ändern | Cambiar el recordatorio | Modifier le rappel | Modifica il promemoria | Alterar o lembrete | 更改提醒
Set a reminder | Erinnerung einrichten | Poner un recordatorio | Créer un rappel | Imposta un promemoria | Criar um lembrete | 设置提醒
Do it each time | Jedes Mal machen | Hacerlo cada vez | Le faire chaque fois | Fallo ogni volta | Fazer toda vez | 每次都做
Watch it | Im Auge behalten | Vigilarlo | Le surveiller | Tienilo d’occhio | Acompanhar | 关注
Build it | Bauen | Construirlo | Le construire | Costruiscilo | Construir | 开始构建
Stop building | Nicht weiterbauen | Parar de construir | Arrêter la construction | Ferma la costruzione | Parar de construir | 停止构建
Show the plan | Plan zeigen | Mostrar el plan | Montrer le plan | Mostra il piano | Mostrar o plano | 显示计划
Convert the project | Projekt umwandeln | Convertir el proyecto | Convertir le projet | Converti il progetto | Converter o projeto | 转换项目
Show the file | Datei zeigen | Mostrar el archivo | Montrer le fichier | Mostra il file | Mostrar o arquivo | 显示文件
Change the app | App ändern | Cambiar la app | Modifier l'app | Modifica l’app | Alterar o app | 修改应用
Undo the change | Änderung zurücknehmen | Deshacer el cambio | Annuler la modification | Annulla la modifica | Desfazer a alteração | 撤销更改
Answer by itself | Von selbst antworten | Responder por mí | Répondre tout seul | Rispondi da solo | Responder sozinho | 自动回复
Stop answering | Nicht mehr antworten | Dejar de responder | Ne plus répondre | Smetti di rispondere | Parar de responder | 停止自动回复
Change the connection | Verbindung ändern | Cambiar la conexión | Modifier la connexion | Modifica il collegamento | Alterar a conexão | 更改连接
Add it to the goal | Zum Ziel hinzufügen | Añadirlo al objetivo | L'ajouter à l'objectif | Aggiungilo all’obiettivo | Adicionar à meta | 加到目标中
Change it | Ändern | Cambiarlo | Le modifier | Cambialo | Alterar | 修改
Change the note | Notiz ändern | Cambiar la nota | Modifier la note | Modifica l’appunto | Alterar a nota | 修改笔记
Change the log | Eintrag ändern | Cambiar el registro | Modifier l'entrée | Modifica la voce | Alterar o registro | 修改记录
Make the QR code | QR-Code machen | Crear el código QR | Créer le code QR | Crea il codice QR | Criar o código QR | 制作二维码
Make a password | Passwort machen | Crear una contraseña | Créer un mot de passe | Crea una password | Criar uma senha | 生成密码
Make the picture | Bild machen | Crear la imagen | Créer l'image | Crea l’immagine | Criar a imagem | 制作图片
Make the video | Video machen | Crear el vídeo | Créer la vidéo | Crea il video | Criar o vídeo | 制作视频
Write the file | Datei schreiben | Escribir el archivo | Écrire le fichier | Scrivi il file | Escrever o arquivo | 写入文件
Put it on the list | Auf die Liste setzen | Ponerlo en la lista | Le mettre sur la liste | Mettilo in elenco | Pôr na lista | 加入清单
Take it off the list | Von der Liste nehmen | Quitarlo de la lista | Le retirer de la liste | Toglilo dall’elenco | Tirar da lista | 从清单中移除
Rename the list | Liste umbenennen | Renombrar la lista | Renommer la liste | Rinomina l’elenco | Renomear a lista | 重命名清单
Save as a note | Als Notiz speichern | Guardar como nota | Enregistrer comme note | Salva come nota | Salvar como nota | 保存为笔记
Record the meeting | Besprechung festhalten | Guardar la reunión | Noter la réunion | Annota la riunione | Registrar a reunião | 记录会议
Write it down | Aufschreiben | Anotarlo | Le noter | Annotalo | Anotar | 记下来
Remember this | Merken | Recordarlo | Le retenir | Ricordalo | Lembrar disso | 记住
Forget it | Vergessen | Olvidarlo | L'oublier | Dimenticalo | Esquecer | 忘掉
Make it a goal | Zum Ziel machen | Convertirlo en objetivo | En faire un objectif | Fanne un obiettivo | Tornar uma meta | 设为目标
Keep the idea | Idee behalten | Guardar la idea | Garder l'idée | Tieni l’idea | Guardar a ideia | 保留想法
Keep track of it | Im Blick behalten | Hacer seguimiento | En assurer le suivi | Tienine traccia | Acompanhar | 跟踪
Show | Zeigen | Mostrar | Montrer | Mostra | Mostrar | 显示
Open | Öffnen | Abrir | Ouvrir | Apri | Abrir | 打开
Share | Teilen | Compartir | Partager | Condividi | Compartilhar | 分享
Download | Herunterladen | Descargar | Télécharger | Scarica | Baixar | 下载
Rename | Umbenennen | Renombrar | Renommer | Rinomina | Renomear | 重命名
Pin | Anheften | Fijar | Épingler | Fissa | Fixar | 置顶
Unpin | Nicht mehr anheften | Dejar de fijar | Désépingler | Non fissare più | Desafixar | 取消置顶
Put online | Online stellen | Poner en línea | Mettre en ligne | Metti online | Pôr no ar | 上线
Take offline | Offline nehmen | Quitar de la web | Mettre hors ligne | Togli dal web | Tirar do ar | 下线
Delete | Löschen | Borrar | Supprimer | Cancella | Apagar | 删除
Delete it | Löschen | Borrarlo | Le supprimer | Cancellalo | Apagar | 删除
Show them | Zeigen | Mostrarlos | Les montrer | Mostrali | Mostrar | 显示
Start the Feed | Feed starten | Iniciar el Feed | Démarrer le Feed | Avvia il Feed | Iniciar o Feed | 开启 Feed
Stop the Feed | Feed beenden | Detener el Feed | Arrêter le Feed | Ferma il Feed | Parar o Feed | 停止 Feed
`)
