import { type PhraseBook, phraseBook } from '#rules/language/phrase-book'

/** Of two that fit, the first holds: what is told more closely stands above. */
export const book: PhraseBook = phraseBook(`
Ran 1 step | 1 Schritt erledigt | 1 paso hecho | 1 étape faite | 1 passo fatto | 1 passo feito | 完成了 1 个步骤
Ran <1> steps | <1> Schritte erledigt | <1> pasos hechos | <1> étapes faites | <1> passi fatti | <1> passos feitos | 完成了 <1> 个步骤
1 step | 1 Schritt | 1 paso | 1 étape | 1 passo | 1 passo | 1 个步骤
<1> steps | <1> Schritte | <1> pasos | <1> étapes | <1> passi | <1> passos | <1> 个步骤
1 web page | 1 Webseite | 1 página web | 1 page web | 1 pagina web | 1 página da web | 1 个网页
<1> web pages | <1> Webseiten | <1> páginas web | <1> pages web | <1> pagine web | <1> páginas da web | <1> 个网页
1 command run | 1 Befehl ausgeführt | 1 comando ejecutado | 1 commande exécutée | 1 comando eseguito | 1 comando executado | 运行了 1 条命令
<1> commands run | <1> Befehle ausgeführt | <1> comandos ejecutados | <1> commandes exécutées | <1> comandi eseguiti | <1> comandos executados | 运行了 <1> 条命令
Memory | Gedächtnis | Memoria | Mémoire | Memoria | Memória | 记忆
Web results · 1 source | Aus dem Web · 1 Quelle | De la web · 1 fuente | Du web · 1 source | Dal web · 1 fonte | Da web · 1 fonte | 网页结果 · 1 个来源
Web results · <1> sources | Aus dem Web · <1> Quellen | De la web · <1> fuentes | Du web · <1> sources | Dal web · <1> fonti | Da web · <1> fontes | 网页结果 · <1> 个来源
sending... | wird gesendet… | enviando… | envoi… | invio… | enviando… | 正在发送…
Waiting for the connection | Wartet auf die Verbindung | Esperando la conexión | En attente de la connexion | In attesa della connessione | Aguardando a conexão | 正在等待连接
Couldn't send. | Nicht gesendet. | No se ha enviado. | Non envoyé. | Non inviato. | Não enviado. | 未能发送。
Try again | Noch einmal versuchen | Intentarlo otra vez | Réessayer | Riprova | Tentar de novo | 再试一次
This question has expired — ask again if you still want it. | Diese Frage ist abgelaufen. Frag noch einmal, wenn du es noch möchtest. | Esta pregunta ha caducado. Pídelo otra vez si aún lo quieres. | Cette question a expiré. Redemande si tu le veux toujours. | Questa domanda è scaduta. Chiedi di nuovo se lo vuoi ancora. | Esta pergunta expirou. Peça de novo se ainda quiser. | 这个问题已过期。如果仍然需要，请再说一次。
You chose: <1> | Du hast gewählt: <1> | Has elegido: <1> | Tu as choisi : <1> | Hai scelto: <1> | Você escolheu: <1> | 你选择了：<1>
The site sent a code to your email or phone. Paste it here and I will enter it for you — or enter it in the browser yourself. | Die Seite hat einen Code an deine E-Mail oder dein Telefon geschickt. Füg ihn hier ein, dann trage ich ihn ein. Oder gib ihn selbst im Browser ein. | El sitio ha enviado un código a tu correo o teléfono. Pégalo aquí y lo escribo por ti, o escríbelo tú en el navegador. | Le site a envoyé un code à ton e-mail ou ton téléphone. Colle-le ici et je le saisis, ou saisis-le toi-même dans le navigateur. | Il sito ha inviato un codice alla tua e-mail o al tuo telefono. Incollalo qui e lo inserisco io, oppure inseriscilo tu nel browser. | O site enviou um código para o seu e-mail ou telefone. Cole-o aqui e eu digito, ou digite você no navegador. | 网站已将验证码发送到你的邮箱或手机。粘贴到这里，我来填写；你也可以自己在浏览器中输入。
Paste the code here | Code hier einfügen | Pega aquí el código | Colle le code ici | Incolla qui il codice | Cole o código aqui | 在此粘贴验证码
Send code | Code senden | Enviar el código | Envoyer le code | Invia il codice | Enviar o código | 发送验证码
You stopped this answer. | Du hast diese Antwort angehalten. | Has parado esta respuesta. | Tu as arrêté cette réponse. | Hai fermato questa risposta. | Você parou esta resposta. | 你停止了这个回答。
The answer broke off here. | Hier brach die Antwort ab. | La respuesta se cortó aquí. | La réponse s'est interrompue ici. | La risposta si è interrotta qui. | A resposta foi interrompida aqui. | 回答在此中断。
Download offline vision model & answer | Modell für Bilder herunterladen und antworten | Descargar el modelo de imágenes y responder | Télécharger le modèle d'images et répondre | Scarica il modello per le immagini e rispondi | Baixar o modelo de imagens e responder | 下载离线看图模型并回答
View full | Groß ansehen | Ver en grande | Voir en grand | Vedi in grande | Ver em tamanho grande | 查看大图
Download | Herunterladen | Descargar | Télécharger | Scarica | Baixar | 下载
Open video | Video öffnen | Abrir el vídeo | Ouvrir la vidéo | Apri il video | Abrir o vídeo | 打开视频
Remove recording | Aufnahme entfernen | Quitar la grabación | Retirer l'enregistrement | Togli la registrazione | Remover a gravação | 删除录音
Show more | Mehr anzeigen | Mostrar más | Afficher plus | Mostra altro | Mostrar mais | 显示更多
Thought | Nachgedacht | Pensado | Réflexion | Ragionamento | Pensado | 思考过程
Thought for <1> | <1> nachgedacht | Pensado durante <1> | Réflexion de <1> | Ragionato per <1> | Pensou por <1> | 思考了 <1>
Earlier messages summed up | Frühere Nachrichten zusammengefasst | Mensajes anteriores resumidos | Messages précédents résumés | Messaggi precedenti riassunti | Mensagens anteriores resumidas | 已总结之前的消息
How the files were read | Wie die Dateien gelesen wurden | Cómo se leyeron los archivos | Comment les fichiers ont été lus | Come sono stati letti i file | Como os arquivos foram lidos | 文件的读取方式
Read your message | Deine Nachricht gelesen | Tu mensaje leído | Ton message lu | Messaggio letto | Sua mensagem lida | 已阅读你的消息
The model answered | Das Modell hat geantwortet | El modelo ha respondido | Le modèle a répondu | Il modello ha risposto | O modelo respondeu | 模型已回答
<1> answered | <1> hat geantwortet | <1> ha respondido | <1> a répondu | <1> ha risposto | <1> respondeu | <1> 已回答
Tried The model — no answer | Das Modell hat nicht geantwortet | El modelo no ha respondido | Le modèle n'a pas répondu | Il modello non ha risposto | O modelo não respondeu | 模型没有回答
Tried <1> — no answer | <1> hat nicht geantwortet | <1> no ha respondido | <1> n'a pas répondu | <1> non ha risposto | <1> não respondeu | <1> 没有回答
Used 1 remembered facts | 1 gemerkte Sache verwendet | 1 dato recordado usado | 1 souvenir utilisé | 1 ricordo usato | 1 lembrança usada | 用到 1 条记忆
Used <1> remembered facts | <1> gemerkte Dinge verwendet | <1> datos recordados usados | <1> souvenirs utilisés | <1> ricordi usati | <1> lembranças usadas | 用到 <1> 条记忆
Some earlier activity was dropped (<1> rows). | Frühere Schritte stehen nicht mehr hier (<1>). | Los pasos anteriores ya no están aquí (<1>). | Les étapes précédentes ne sont plus ici (<1>). | I passi precedenti non sono più qui (<1>). | Os passos anteriores não estão mais aqui (<1>). | 更早的步骤已不再保留（<1>）。
Stopped — kept what was written | Angehalten, das Geschriebene bleibt | Parado; se queda lo escrito | Arrêté, ce qui était écrit reste | Fermato, resta quanto scritto | Parado; o que foi escrito fica | 已停止，保留已写内容
Connection cut — kept what arrived | Verbindung weg, das Angekommene bleibt | Conexión cortada; se queda lo recibido | Connexion coupée, ce qui est arrivé reste | Connessione caduta, resta quanto arrivato | Conexão perdida; o que chegou fica | 连接中断，保留已收到内容
Searched the web: <1> — no results | Im Web gesucht: <1> (nichts gefunden) | Buscado en la web: <1> (nada) | Cherché sur le web : <1> (rien trouvé) | Cercato sul web: <1> (niente) | Pesquisado na web: <1> (nada) | 已搜索网页：<1>（没有结果）
Searched the web: <1> — 1 result | Im Web gesucht: <1> (1 Treffer) | Buscado en la web: <1> (1 resultado) | Cherché sur le web : <1> (1 résultat) | Cercato sul web: <1> (1 risultato) | Pesquisado na web: <1> (1 resultado) | 已搜索网页：<1>（1 条结果）
Searched the web: <1> — <2> results | Im Web gesucht: <1> (<2> Treffer) | Buscado en la web: <1> (<2> resultados) | Cherché sur le web : <1> (<2> résultats) | Cercato sul web: <1> (<2> risultati) | Pesquisado na web: <1> (<2> resultados) | 已搜索网页：<1>（<2> 条结果）
Could not search the web: <1> — its free allowance is used up for now | Die freien Websuchen sind für jetzt aufgebraucht: <1> | Se han agotado por ahora las búsquedas gratuitas: <1> | Les recherches gratuites sont épuisées pour l'instant : <1> | Le ricerche gratuite sono finite per ora: <1> | As pesquisas gratuitas acabaram por enquanto: <1> | 免费搜索次数暂时用完：<1>
Could not search the web: <1> — <2> | Die Websuche hat nicht geantwortet: <1> | La búsqueda web no ha respondido: <1> | La recherche web n'a pas répondu : <1> | La ricerca sul web non ha risposto: <1> | A pesquisa na web não respondeu: <1> | 网页搜索没有响应：<1>
Did not search the web | Nicht im Web gesucht | Sin buscar en la web | Pas de recherche sur le web | Nessuna ricerca sul web | Sem pesquisa na web | 没有搜索网页
Searching the web | Im Web gesucht | Buscado en la web | Cherché sur le web | Cercato sul web | Pesquisado na web | 已搜索网页
Fetched <1> | <1> gelesen | <1> leído | <1> lu | <1> letto | <1> lido | 已读取 <1>
Could not fetch <1>: <2> | <1> ließ sich nicht lesen | No se pudo leer <1> | Impossible de lire <1> | Impossibile leggere <1> | Não foi possível ler <1> | 无法读取 <1>
Did not open <1> | <1> nicht geöffnet | <1> sin abrir | <1> pas ouvert | <1> non aperto | <1> não aberto | 没有打开 <1>
Looked up <1> | Nachgesehen: <1> | Consultado: <1> | Consulté : <1> | Consultato: <1> | Consultado: <1> | 已查询：<1>
Looked it up | Nachgesehen | Consultado | Consulté | Consultato | Consultado | 已查询
Reading page | Seite gelesen | Página leída | Page lue | Pagina letta | Página lida | 已阅读页面
Checking the weather | Wetter | Tiempo | Météo | Meteo | Tempo | 天气
Checking the forecast | Wettervorhersage | Pronóstico del tiempo | Prévisions météo | Previsioni del tempo | Previsão do tempo | 天气预报
Checking the hourly forecast | Wetter Stunde für Stunde | Tiempo hora a hora | Météo heure par heure | Meteo ora per ora | Tempo hora a hora | 逐小时天气预报
Looking at the clock there | Uhrzeit dort | Hora allí | Heure là-bas | Ora locale | Hora local | 当地时间
Checking crypto prices | Kurse von Kryptowährungen | Precios de criptomonedas | Cours des cryptomonnaies | Quotazioni delle criptovalute | Preços de criptomoedas | 加密货币价格
Checking the share price | Aktienkurs | Cotización | Cours de l'action | Quotazione | Cotação | 股价
Checking the exchange rate | Wechselkurs | Tipo de cambio | Taux de change | Tasso di cambio | Taxa de câmbio | 汇率
Fetching the news | Nachrichten | Noticias | Actualités | Notizie | Notícias | 新闻
Searching Wikipedia | Wikipedia | Wikipedia | Wikipédia | Wikipedia | Wikipédia | 维基百科
Finding lyrics | Liedtext | Letra de la canción | Paroles | Testo della canzone | Letra da música | 歌词
Loading live sports | Sportergebnisse | Resultados deportivos | Résultats sportifs | Risultati sportivi | Resultados esportivos | 体育赛果
Searching YouTube | YouTube | YouTube | YouTube | YouTube | YouTube | YouTube
Looked through your chats | Deine Chats durchgesehen | Tus chats revisados | Tes chats parcourus | Chat esaminate | Seus chats consultados | 已查看你的聊天
Listed your chats | Deine Chats aufgelistet | Tus chats en una lista | Tes chats listés | Chat elencate | Seus chats listados | 已列出你的聊天
Searched memory — no match | Im Gedächtnis nichts gefunden | Nada en la memoria | Rien trouvé en mémoire | Niente in memoria | Nada na memória | 记忆中没有找到
Searched memory — 1 match | Im Gedächtnis 1 Treffer | 1 resultado en la memoria | 1 résultat en mémoire | 1 risultato in memoria | 1 resultado na memória | 记忆中找到 1 条
Searched memory — <1> matches | Im Gedächtnis <1> Treffer | <1> resultados en la memoria | <1> résultats en mémoire | <1> risultati in memoria | <1> resultados na memória | 记忆中找到 <1> 条
Checked connections | Verbundene Dienste angesehen | Servicios conectados vistos | Services connectés consultés | Servizi collegati controllati | Serviços conectados vistos | 已查看连接的服务
Inspected <1> files | <1> Dateien angesehen | <1> archivos vistos | <1> fichiers consultés | <1> file esaminati | <1> arquivos vistos | 已查看 <1> 个文件
Inspected <1> | <1> angesehen | <1> visto | <1> consulté | <1> esaminato | <1> visto | 已查看 <1>
Extracted text from <1> | Text aus <1> gelesen | Texto de <1> leído | Texte de <1> lu | Testo di <1> letto | Texto de <1> lido | 已读取 <1> 中的文字
Could not extract text from <1> | Kein Text in <1> lesbar | No se pudo leer texto en <1> | Aucun texte lisible dans <1> | Nessun testo leggibile in <1> | Nenhum texto legível em <1> | 无法读取 <1> 中的文字
Could not transcribe <1> — no transcript was produced | <1> ließ sich nicht aufschreiben | No se pudo transcribir <1> | Impossible de transcrire <1> | Impossibile trascrivere <1> | Não foi possível transcrever <1> | 无法转写 <1>
Read frames + transcript from <1> | <1> angesehen und angehört | <1> visto y escuchado | <1> regardé et écouté | <1> guardato e ascoltato | <1> visto e ouvido | 已观看并听取 <1>
Read frames from <1> — speech could not be transcribed | <1> angesehen, aber nicht angehört | <1> visto, pero no escuchado | <1> regardé, mais pas écouté | <1> guardato, ma non ascoltato | <1> visto, mas não ouvido | 已观看 <1>，但没有听取
Read frames from <1> | <1> angesehen | <1> visto | <1> regardé | <1> guardato | <1> visto | 已观看 <1>
Transcribed <1> | <1> aufgeschrieben | <1> transcrito | <1> transcrit | <1> trascritto | <1> transcrito | 已转写 <1>
Received <1> | <1> erhalten | <1> recibido | <1> reçu | <1> ricevuto | <1> recebido | 已收到 <1>
Read image <1> | Bild <1> angesehen | Imagen <1> vista | Image <1> vue | Immagine <1> vista | Imagem <1> vista | 已查看图片 <1>
Read <1> — extracted <2> text files | <1> gelesen (<2> Textdateien) | <1> leído (<2> archivos de texto) | <1> lu (<2> fichiers texte) | <1> letto (<2> file di testo) | <1> lido (<2> arquivos de texto) | 已读取 <1>（<2> 个文本文件）
Read <1> | <1> gelesen | <1> leído | <1> lu | <1> letto | <1> lido | 已读取 <1>
Planned the research: one question | Recherche geplant: eine Frage | Investigación planeada: una pregunta | Recherche préparée : une question | Ricerca pianificata: una domanda | Pesquisa planejada: uma pergunta | 已规划调研：1 个问题
Planned the research: <1> questions | Recherche geplant: <1> Fragen | Investigación planeada: <1> preguntas | Recherche préparée : <1> questions | Ricerca pianificata: <1> domande | Pesquisa planejada: <1> perguntas | 已规划调研：<1> 个问题
<1> — 1 page read | <1> (1 Seite gelesen) | <1> (1 página leída) | <1> (1 page lue) | <1> (1 pagina letta) | <1> (1 página lida) | <1>（阅读了 1 个页面）
<1> — <2> pages read | <1> (<2> Seiten gelesen) | <1> (<2> páginas leídas) | <1> (<2> pages lues) | <1> (<2> pagine lette) | <1> (<2> páginas lidas) | <1>（阅读了 <2> 个页面）
<1> — nothing found to read | <1> (nichts gefunden) | <1> (nada encontrado) | <1> (rien trouvé) | <1> (niente trovato) | <1> (nada encontrado) | <1>（没有找到内容）
Wrote the report | Bericht geschrieben | Informe escrito | Rapport rédigé | Relazione scritta | Relatório escrito | 已撰写报告
Corrected the report | Bericht verbessert | Informe corregido | Rapport corrigé | Relazione corretta | Relatório corrigido | 已修改报告
Checked the report against its sources | Bericht mit den Quellen verglichen | Informe comparado con sus fuentes | Rapport vérifié avec ses sources | Relazione confrontata con le fonti | Relatório comparado com as fontes | 已对照来源核实报告
Checked the report against its sources: not yet right | Bericht mit den Quellen verglichen: noch nicht richtig | Informe comparado con sus fuentes: aún no es correcto | Rapport vérifié avec ses sources : pas encore juste | Relazione confrontata con le fonti: non ancora giusta | Relatório comparado com as fontes: ainda não está certo | 已对照来源核实报告：仍需修改
The writing broke off: this is as far as it came | Das Schreiben brach ab: So weit kam es | La redacción se cortó: hasta aquí llegó | La rédaction s'est interrompue : voici où elle en était | La scrittura si è interrotta: è arrivata fin qui | A escrita foi interrompida: chegou até aqui | 写作中断，内容到此为止
No page could be read in full: this rests on search results | Keine Seite ließ sich ganz lesen: Das beruht auf Suchergebnissen | No se pudo leer ninguna página entera: se basa en resultados de búsqueda | Aucune page lue en entier : basé sur les résultats de recherche | Nessuna pagina letta per intero: si basa sui risultati di ricerca | Nenhuma página lida por inteiro: baseia-se em resultados de busca | 没有能完整阅读的页面：内容基于搜索结果
Link verified: <1> | Link geprüft: <1> | Enlace comprobado: <1> | Lien vérifié : <1> | Link verificato: <1> | Link verificado: <1> | 链接已核实：<1>
A link in this reply could not be verified | Ein Link in dieser Antwort ließ sich nicht prüfen | No se pudo comprobar un enlace de esta respuesta | Un lien de cette réponse n'a pas pu être vérifié | Un link di questa risposta non è verificabile | Não foi possível verificar um link desta resposta | 此回答中有一个链接无法核实
`)
