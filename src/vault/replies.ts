import { tongueOf } from '#rules/language/languages'
import { vaultErrorText87 } from '#vault/own-models'

/** What is said about models that the user adds with a key of their own. */
const english = {
  notOpen:
    "That question about adding a model isn't open any more — ask me for the model again and I will walk you through it.",
  declined: "No problem — I won't add it. Ask me again any time you want it.",
  paste: (service: string, model: string) =>
    `Paste your ${service || 'service'} API key for ${model} below. It goes straight to the vault — it is never shown in the chat.`,
  builtIn: 'That one is built into Vexora, so there is nothing to remove — it never needed a key from you.',
  notSaved: "I don't have a saved model by that name. Tell me the exact model and service and I will check again.",
  stillThere: (name: string) =>
    `I couldn't reach the vault just now, so ${name} is still saved. Try again in a moment.`,
  removed: (name: string) => `Done — ${name} is removed, key and all.`,
  wasGone: ' It was already gone from the vault, so I cleared it here too.',
  which: 'Which model would you like to use? Tell me its name — and the service it comes from, if you know it.',
  unchecked: (name: string) =>
    `${name} is saved, but its check didn't pass yet, so it can't answer. Paste the key below and I will check it again.`,
  whichBuiltIn: (names: string) => `More than one built-in model matches that — ${names}. Which one should I use?`,
  whichSaved: (names: string, action: 'use' | 'remove') =>
    `More than one saved model matches that — ${names}. Which one should I ${action}?`,
  switchedOff:
    "That model is built into Vexora, but its service isn't switched on right now, so it can't answer. Try again later, or pick another model.",
  unknownService: (service: string) =>
    `${service} is connected in [Settings → Models](vexora://models): put in its address and your key there, and its models are in your picker.`,
  whichService: (model: string) =>
    `Which service is ${model} from? Tell me the service name and I will walk you through adding it.`,
  whichExactly: (service: string, example: string, id: string) =>
    `Which exact model on ${service}? For example ${example} (${id}).`,
  /** On buttons, and said by whoever presses them. */
  use: (model: string) => `Use ${model}`,
  remove: (model: string) => `Remove ${model}`,
  from: (model: string, service: string) => `${model} from ${service}`,
  yesAdd: 'Yes, add it',
  yes: 'Yes',
  no: 'No',
  offer: (model: string, service: string, note: string) =>
    `I can add ${model} from ${service} for you. I will need your ${service} API key — paste it on the card I show next, and I will check it with one small test before it goes in your picker. The service may charge for that check.${note} Shall I go ahead?`,
  unresolved: ' The exact model id still needs checking — the test will confirm it.',
  ready: (name: string) =>
    `Done — ${name} is in your picker now, and I will answer with it when you pick it. The check I ran may have cost a tiny amount on that service.`,
  again: 'Your key is saved, so you can try again — check the model name and the key, then paste the key below.',
}

type Trouble = 'key' | 'budget' | 'access' | 'model' | 'refused' | 'limit' | 'down' | 'address' | 'silent'

export type ModelReplies = typeof english & {
  /** Why a key or its model was not taken. English has a sentence for each code. */
  errors?: Readonly<Record<Trouble, string>>
}

const replies: Readonly<Record<string, ModelReplies>> = {
  de: {
    notOpen:
      'Die Frage nach dem Modell ist nicht mehr offen. Nenn mir das Modell noch einmal, dann gehen wir es durch.',
    declined: 'Gut, ich füge es nicht hinzu. Sag es mir, wenn du es doch willst.',
    paste: (service, model) =>
      `Füge unten deinen API-Schlüssel${service && ` von ${service}`} für ${model} ein. Er geht direkt in den Tresor und erscheint nie im Chat.`,
    builtIn: 'Das gehört fest zu Vexora und hat nie einen Schlüssel von dir gebraucht. Es gibt nichts zu entfernen.',
    notSaved: 'Ein gespeichertes Modell mit diesem Namen habe ich nicht. Nenn mir das Modell und den Dienst genau.',
    stillThere: (name) =>
      `Ich erreiche den Tresor gerade nicht, ${name} ist also noch gespeichert. Versuch es gleich noch einmal.`,
    removed: (name) => `Fertig, ${name} ist samt Schlüssel entfernt.`,
    wasGone: ' Im Tresor war es schon weg, jetzt ist es auch hier gelöscht.',
    which: 'Welches Modell möchtest du? Sag mir seinen Namen und, wenn du ihn weißt, den Dienst.',
    unchecked: (name) =>
      `${name} ist gespeichert, hat die Prüfung aber noch nicht bestanden und kann nicht antworten. Füge unten den Schlüssel ein, dann prüfe ich es noch einmal.`,
    whichBuiltIn: (names) => `Dazu passen mehrere Modelle: ${names}. Welches soll ich nehmen?`,
    whichSaved: (names, action) =>
      `Dazu passen mehrere gespeicherte Modelle: ${names}. Welches soll ich ${action === 'use' ? 'nehmen' : 'entfernen'}?`,
    switchedOff:
      'Dieses Modell gehört zu Vexora, aber sein Dienst ist gerade nicht eingeschaltet. Versuch es später oder nimm ein anderes Modell.',
    unknownService: (service) =>
      `${service} verbindest du in [Settings → Models](vexora://models): Trag dort Adresse und Schlüssel ein, dann stehen seine Modelle zur Auswahl.`,
    whichService: (model) => `Von welchem Dienst ist ${model}? Sag mir seinen Namen, dann gehen wir es durch.`,
    whichExactly: (service, example, id) => `Welches Modell von ${service} genau? Zum Beispiel ${example} (${id}).`,
    use: (model) => `Nimm bitte ${model}`,
    remove: (model) => `Entferne bitte ${model}`,
    from: (model, service) => `${model} von ${service}`,
    yesAdd: 'Ja, hinzufügen',
    yes: 'Ja',
    no: 'Nein',
    offer: (model, service, note) =>
      `Ich kann ${model} von ${service} für dich hinzufügen. Dafür brauche ich deinen API-Schlüssel von ${service}: Füge ihn auf der nächsten Karte ein. Ich prüfe ihn mit einem kleinen Test, dann steht das Modell zur Auswahl. Der Dienst kann den Test berechnen.${note} Soll ich?`,
    unresolved: ' Ob der genaue Name des Modells stimmt, zeigt der Test.',
    ready: (name) =>
      `Fertig, ${name} steht jetzt zur Auswahl und antwortet, wenn du es wählst. Die Prüfung kann beim Dienst einen winzigen Betrag gekostet haben.`,
    again:
      'Dein Schlüssel ist gespeichert, du kannst es also noch einmal versuchen: Prüf den Namen des Modells und den Schlüssel und füge ihn unten ein.',
    errors: {
      key: 'Der Dienst hat deinen Schlüssel nicht angenommen.',
      budget: 'Beim Dienst ist dein Guthaben aufgebraucht.',
      access: 'Dein Schlüssel darf dieses Modell nicht nutzen.',
      model: 'Der Dienst kennt dieses Modell nicht.',
      refused: 'Der Dienst hat die Anfrage abgelehnt.',
      limit: 'Der Dienst nimmt gerade nicht mehr Anfragen an.',
      down: 'Der Dienst antwortet gerade nicht, wie er sollte.',
      address: 'Die Adresse des Dienstes ließ sich nicht prüfen, deshalb ging der Schlüssel nicht hinaus.',
      silent: 'Der Dienst hat nicht geantwortet.',
    },
  },
  es: {
    notOpen: 'Esa pregunta sobre el modelo ya no está abierta. Dime otra vez qué modelo quieres y te guío.',
    declined: 'De acuerdo, no lo añado. Dímelo cuando lo quieras.',
    paste: (service, model) =>
      `Pega abajo tu clave de API${service && ` de ${service}`} para ${model}. Va directa a la caja fuerte y nunca aparece en el chat.`,
    builtIn: 'Ese modelo viene con Vexora y nunca ha necesitado una clave tuya. No hay nada que quitar.',
    notSaved: 'No tengo guardado ningún modelo con ese nombre. Dime exactamente el modelo y el servicio.',
    stillThere: (name) =>
      `Ahora no llego a la caja fuerte, así que ${name} sigue guardado. Inténtalo de nuevo en un momento.`,
    removed: (name) => `Hecho, ${name} se ha quitado junto con su clave.`,
    wasGone: ' En la caja fuerte ya no estaba, y ahora tampoco aquí.',
    which: '¿Qué modelo quieres usar? Dime su nombre y, si lo sabes, el servicio.',
    unchecked: (name) =>
      `${name} está guardado, pero aún no ha pasado la prueba y no puede responder. Pega la clave abajo y lo compruebo otra vez.`,
    whichBuiltIn: (names) => `Hay varios modelos que encajan: ${names}. ¿Cuál uso?`,
    whichSaved: (names, action) =>
      `Hay varios modelos guardados que encajan: ${names}. ¿Cuál ${action === 'use' ? 'uso' : 'quito'}?`,
    switchedOff:
      'Ese modelo viene con Vexora, pero su servicio no está activado ahora. Inténtalo más tarde o elige otro modelo.',
    unknownService: (service) =>
      `${service} se conecta en [Settings → Models](vexora://models): pon allí su dirección y tu clave, y podrás elegir sus modelos.`,
    whichService: (model) => `¿De qué servicio es ${model}? Dime su nombre y te guío.`,
    whichExactly: (service, example, id) => `¿Qué modelo de ${service} exactamente? Por ejemplo, ${example} (${id}).`,
    use: (model) => `Usa el modelo ${model}`,
    remove: (model) => `Quita el modelo ${model}`,
    from: (model, service) => `${model} de ${service}`,
    yesAdd: 'Sí, añádelo',
    yes: 'Sí',
    no: 'No',
    offer: (model, service, note) =>
      `Puedo añadir ${model} de ${service}. Necesito tu clave de API de ${service}: pégala en la siguiente tarjeta. La compruebo con una pequeña prueba y el modelo queda disponible. El servicio puede cobrar esa prueba.${note} ¿Lo hago?`,
    unresolved: ' La prueba dirá si el nombre exacto del modelo es correcto.',
    ready: (name) =>
      `Hecho, ${name} ya está disponible y responde cuando lo elijas. La prueba puede haber costado una cantidad mínima en ese servicio.`,
    again:
      'Tu clave está guardada, así que puedes intentarlo otra vez: revisa el nombre del modelo y la clave, y pégala abajo.',
    errors: {
      key: 'El servicio no ha aceptado tu clave.',
      budget: 'Tu saldo en ese servicio se ha agotado.',
      access: 'Tu clave no da acceso a ese modelo.',
      model: 'El servicio no conoce ese modelo.',
      refused: 'El servicio ha rechazado la petición.',
      limit: 'El servicio no admite más peticiones por ahora.',
      down: 'El servicio no responde como debería en este momento.',
      address: 'No se ha podido comprobar la dirección del servicio, así que la clave no se ha enviado.',
      silent: 'El servicio no ha respondido.',
    },
  },
  fr: {
    notOpen: "Cette question sur le modèle n'est plus ouverte. Redis-moi quel modèle tu veux et je te guide.",
    declined: "D'accord, je ne l'ajoute pas. Dis-le-moi quand tu le voudras.",
    paste: (service, model) =>
      `Colle ci-dessous ta clé d'API${service && ` de ${service}`} pour ${model}. Elle va directement dans le coffre et n'apparaît jamais dans la conversation.`,
    builtIn: "Ce modèle fait partie de Vexora et n'a jamais eu besoin d'une clé. Il n'y a rien à retirer.",
    notSaved: "Je n'ai pas de modèle enregistré de ce nom. Dis-moi exactement le modèle et le service.",
    stillThere: (name) =>
      `Je n'arrive pas à joindre le coffre, ${name} est donc toujours enregistré. Réessaie dans un instant.`,
    removed: (name) => `C'est fait, ${name} est retiré avec sa clé.`,
    wasGone: " Il n'était déjà plus dans le coffre, et il ne l'est plus ici non plus.",
    which: 'Quel modèle veux-tu utiliser ? Donne-moi son nom et, si tu le connais, le service.',
    unchecked: (name) =>
      `${name} est enregistré, mais n'a pas encore réussi son test et ne peut pas répondre. Colle la clé ci-dessous et je le vérifie encore une fois.`,
    whichBuiltIn: (names) => `Plusieurs modèles correspondent : ${names}. Lequel dois-je utiliser ?`,
    whichSaved: (names, action) =>
      `Plusieurs modèles enregistrés correspondent : ${names}. Lequel dois-je ${action === 'use' ? 'utiliser' : 'retirer'} ?`,
    switchedOff:
      "Ce modèle fait partie de Vexora, mais son service n'est pas activé en ce moment. Réessaie plus tard ou choisis un autre modèle.",
    unknownService: (service) =>
      `${service} se connecte dans [Settings → Models](vexora://models) : entres-y son adresse et ta clé, et tu pourras choisir ses modèles.`,
    whichService: (model) => `De quel service vient ${model} ? Donne-moi son nom et je te guide.`,
    whichExactly: (service, example, id) => `Quel modèle de ${service} exactement ? Par exemple ${example} (${id}).`,
    use: (model) => `Utilise le modèle ${model}`,
    remove: (model) => `Retire le modèle ${model}`,
    from: (model, service) => `${model} de ${service}`,
    yesAdd: 'Oui, ajoute-le',
    yes: 'Oui',
    no: 'Non',
    offer: (model, service, note) =>
      `Je peux ajouter ${model} de ${service}. Il me faut ta clé d'API de ${service} : colle-la sur la prochaine carte. Je la vérifie avec un petit test, puis le modèle est disponible. Le service peut facturer ce test.${note} Je le fais ?`,
    unresolved: ' Le test dira si le nom exact du modèle est le bon.',
    ready: (name) =>
      `C'est fait, ${name} est disponible et répond quand tu le choisis. Le test a pu coûter une somme minime auprès du service.`,
    again:
      'Ta clé est enregistrée, tu peux donc réessayer : vérifie le nom du modèle et la clé, puis colle-la ci-dessous.',
    errors: {
      key: "Le service n'a pas accepté ta clé.",
      budget: 'Ton crédit auprès du service est épuisé.',
      access: 'Ta clé ne donne pas accès à ce modèle.',
      model: 'Le service ne connaît pas ce modèle.',
      refused: 'Le service a refusé la demande.',
      limit: "Le service n'accepte plus de demandes pour le moment.",
      down: 'Le service ne répond pas correctement en ce moment.',
      address: "L'adresse du service n'a pas pu être vérifiée, la clé n'a donc pas été envoyée.",
      silent: "Le service n'a pas répondu.",
    },
  },
  it: {
    notOpen: 'Quella domanda sul modello non è più aperta. Dimmi di nuovo quale modello vuoi e ti guido.',
    declined: 'Va bene, non lo aggiungo. Dimmelo quando lo vuoi.',
    paste: (service, model) =>
      `Incolla qui sotto la tua chiave API${service && ` di ${service}`} per ${model}. Va direttamente nella cassaforte e non appare mai nella chat.`,
    builtIn:
      'Quel modello fa parte di Vexora e non ha mai avuto bisogno di una tua chiave. Non c’è nulla da rimuovere.',
    notSaved: 'Non ho nessun modello salvato con quel nome. Dimmi esattamente il modello e il servizio.',
    stillThere: (name) => `Ora non raggiungo la cassaforte, quindi ${name} è ancora salvato. Riprova tra un momento.`,
    removed: (name) => `Fatto, ${name} è stato rimosso con la sua chiave.`,
    wasGone: ' Nella cassaforte non c’era già più, e ora non c’è più nemmeno qui.',
    which: 'Quale modello vuoi usare? Dimmi il nome e, se lo sai, il servizio.',
    unchecked: (name) =>
      `${name} è salvato, ma non ha ancora superato la prova e non può rispondere. Incolla qui sotto la chiave e lo controllo di nuovo.`,
    whichBuiltIn: (names) => `Ci sono più modelli che corrispondono: ${names}. Quale uso?`,
    whichSaved: (names, action) =>
      `Ci sono più modelli salvati che corrispondono: ${names}. Quale ${action === 'use' ? 'uso' : 'rimuovo'}?`,
    switchedOff:
      'Quel modello fa parte di Vexora, ma il suo servizio ora non è attivo. Riprova più tardi o scegli un altro modello.',
    unknownService: (service) =>
      `${service} si collega in [Settings → Models](vexora://models): inserisci lì l’indirizzo e la tua chiave, e potrai scegliere i suoi modelli.`,
    whichService: (model) => `Di quale servizio è ${model}? Dimmi il nome e ti guido.`,
    whichExactly: (service, example, id) => `Quale modello di ${service} esattamente? Per esempio ${example} (${id}).`,
    use: (model) => `Usa il modello ${model}`,
    remove: (model) => `Rimuovi il modello ${model}`,
    from: (model, service) => `${model} di ${service}`,
    yesAdd: 'Sì, aggiungilo',
    yes: 'Sì',
    no: 'No',
    offer: (model, service, note) =>
      `Posso aggiungere ${model} di ${service}. Mi serve la tua chiave API di ${service}: incollala nella prossima scheda. La controllo con una piccola prova e poi il modello è disponibile. Il servizio può far pagare la prova.${note} Procedo?`,
    unresolved: ' La prova dirà se il nome esatto del modello è giusto.',
    ready: (name) =>
      `Fatto, ${name} ora è disponibile e risponde quando lo scegli. La prova può essere costata una cifra minima presso il servizio.`,
    again:
      'La tua chiave è salvata, quindi puoi riprovare: controlla il nome del modello e la chiave, poi incollala qui sotto.',
    errors: {
      key: 'Il servizio non ha accettato la tua chiave.',
      budget: 'Il tuo credito presso il servizio è esaurito.',
      access: 'La tua chiave non dà accesso a quel modello.',
      model: 'Il servizio non conosce quel modello.',
      refused: 'Il servizio ha rifiutato la richiesta.',
      limit: 'Il servizio per ora non accetta altre richieste.',
      down: 'Il servizio in questo momento non risponde come dovrebbe.',
      address: 'Non è stato possibile verificare l’indirizzo del servizio, quindi la chiave non è stata inviata.',
      silent: 'Il servizio non ha risposto.',
    },
  },
  pt: {
    notOpen: 'Essa pergunta sobre o modelo não está mais aberta. Diga de novo qual modelo você quer e eu ajudo.',
    declined: 'Certo, não vou adicionar. É só dizer quando quiser.',
    paste: (service, model) =>
      `Cole abaixo a sua chave de API${service && ` de ${service}`} para ${model}. Ela vai direto para o cofre e nunca aparece na conversa.`,
    builtIn: 'Esse modelo faz parte do Vexora e nunca precisou de uma chave sua. Não há nada para remover.',
    notSaved: 'Não tenho nenhum modelo salvo com esse nome. Diga exatamente o modelo e o serviço.',
    stillThere: (name) =>
      `Não consigo acessar o cofre agora, então ${name} continua salvo. Tente de novo daqui a pouco.`,
    removed: (name) => `Feito, ${name} foi removido com a chave.`,
    wasGone: ' No cofre ele já não estava, e agora aqui também não.',
    which: 'Que modelo você quer usar? Diga o nome e, se souber, o serviço.',
    unchecked: (name) =>
      `${name} está salvo, mas ainda não passou no teste e não pode responder. Cole a chave abaixo e eu verifico de novo.`,
    whichBuiltIn: (names) => `Mais de um modelo corresponde: ${names}. Qual devo usar?`,
    whichSaved: (names, action) =>
      `Mais de um modelo salvo corresponde: ${names}. Qual devo ${action === 'use' ? 'usar' : 'remover'}?`,
    switchedOff:
      'Esse modelo faz parte do Vexora, mas o serviço dele não está ativado agora. Tente mais tarde ou escolha outro modelo.',
    unknownService: (service) =>
      `${service} é conectado em [Settings → Models](vexora://models): coloque lá o endereço e a sua chave, e os modelos dele ficam disponíveis.`,
    whichService: (model) => `De que serviço é ${model}? Diga o nome e eu ajudo.`,
    whichExactly: (service, example, id) => `Qual modelo de ${service} exatamente? Por exemplo, ${example} (${id}).`,
    use: (model) => `Use o modelo ${model}`,
    remove: (model) => `Remova o modelo ${model}`,
    from: (model, service) => `${model} de ${service}`,
    yesAdd: 'Sim, adicionar',
    yes: 'Sim',
    no: 'Não',
    offer: (model, service, note) =>
      `Posso adicionar ${model} de ${service}. Preciso da sua chave de API de ${service}: cole no próximo cartão. Eu verifico com um pequeno teste e o modelo fica disponível. O serviço pode cobrar por esse teste.${note} Posso fazer isso?`,
    unresolved: ' O teste vai dizer se o nome exato do modelo está certo.',
    ready: (name) =>
      `Feito, ${name} já está disponível e responde quando você o escolher. O teste pode ter custado um valor mínimo nesse serviço.`,
    again: 'Sua chave está salva, então você pode tentar de novo: confira o nome do modelo e a chave e cole abaixo.',
    errors: {
      key: 'O serviço não aceitou a sua chave.',
      budget: 'O seu saldo nesse serviço acabou.',
      access: 'A sua chave não dá acesso a esse modelo.',
      model: 'O serviço não conhece esse modelo.',
      refused: 'O serviço recusou o pedido.',
      limit: 'O serviço não aceita mais pedidos por enquanto.',
      down: 'O serviço não está respondendo como deveria.',
      address: 'Não foi possível verificar o endereço do serviço, então a chave não foi enviada.',
      silent: 'O serviço não respondeu.',
    },
  },
  zh: {
    notOpen: '关于添加模型的那个问题已经关闭。请再告诉我一次想要的模型，我会一步步帮你。',
    declined: '好的，不添加。需要时随时告诉我。',
    paste: (service, model) =>
      `请在下面粘贴 ${model} 的${service && ` ${service} `}API 密钥。它会直接存入保险库，不会显示在对话中。`,
    builtIn: '这个模型是 Vexora 自带的，从来不需要你的密钥，所以没有什么可移除的。',
    notSaved: '没有保存过这个名字的模型。请告诉我准确的模型和服务名称。',
    stillThere: (name) => `现在无法连接保险库，所以 ${name} 仍然保存着。请稍后再试。`,
    removed: (name) => `好了，${name} 和它的密钥都已移除。`,
    wasGone: '保险库里已经没有它，现在这里也清除了。',
    which: '你想用哪个模型？请告诉我它的名字，如果知道，也请说出它所属的服务。',
    unchecked: (name) => `${name} 已保存，但还没有通过检查，所以不能回答。请在下面粘贴密钥，我再检查一次。`,
    whichBuiltIn: (names) => `有多个模型符合：${names}。要用哪一个？`,
    whichSaved: (names, action) => `有多个已保存的模型符合：${names}。要${action === 'use' ? '使用' : '移除'}哪一个？`,
    switchedOff: '这个模型是 Vexora 自带的，但它的服务现在没有开启。请稍后再试，或选择其他模型。',
    unknownService: (service) =>
      `请在[Settings → Models](vexora://models)中连接 ${service}：在那里填写它的地址和你的密钥，就可以选用它的模型。`,
    whichService: (model) => `${model} 属于哪个服务？告诉我服务名称，我会一步步帮你添加。`,
    whichExactly: (service, example, id) => `具体是 ${service} 的哪个模型？例如 ${example}（${id}）。`,
    use: (model) => `使用 ${model}`,
    remove: (model) => `移除 ${model}`,
    from: (model, service) => `${service} 的 ${model}`,
    yesAdd: '好，添加',
    yes: '好',
    no: '不用',
    offer: (model, service, note) =>
      `我可以为你添加 ${service} 的 ${model}。需要你的 ${service} API 密钥：请粘贴在接下来的卡片上。我会用一个小测试检查它，然后就可以选用这个模型。该服务可能会对测试收费。${note}要添加吗？`,
    unresolved: '模型的准确名称还需要由测试确认。',
    ready: (name) => `好了，现在可以选用 ${name}，选中后就由它回答。刚才的检查可能在该服务产生了极少的费用。`,
    again: '密钥已保存，可以再试一次：请检查模型名称和密钥，然后在下面粘贴。',
    errors: {
      key: '该服务没有接受你的密钥。',
      budget: '你在该服务的余额已用完。',
      access: '你的密钥无权使用这个模型。',
      model: '该服务找不到这个模型。',
      refused: '该服务拒绝了请求。',
      limit: '该服务暂时不再接受更多请求。',
      down: '该服务现在没有正常响应。',
      address: '无法核实该服务的地址，所以没有发送密钥。',
      silent: '该服务没有回应。',
    },
  },
}

const troubles: Readonly<Record<string, Trouble>> = {
  VAULT_401: 'key',
  CUSTOM_KEY_REFUSED: 'key',
  VAULT_402: 'budget',
  VAULT_403: 'access',
  VAULT_404: 'model',
  VAULT_400: 'refused',
  VAULT_429: 'limit',
  VAULT_5XX: 'down',
  VAULT_BAD_RESPONSE: 'down',
  VAULT_DNS: 'address',
  VAULT_BLOCKED_HOST: 'address',
}

/** Why the vault has not taken a key or its model. */
export function troubleWith(code: string, said: string): string {
  const { errors } = modelRepliesTo(said)
  return errors ? errors[troubles[code] ?? 'silent'] : vaultErrorText87(code)
}

/** In the language of what the user has said. */
export const modelRepliesTo = (said: string): ModelReplies => replies[tongueOf(said)] ?? english
