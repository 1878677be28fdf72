import { type PhraseBook, phraseBook } from '#rules/language/phrase-book'

/** Why no model has answered, as it stands inside a sentence. */
export const failureIn: PhraseBook = phraseBook(`
the model server | der Modell-Server | el servidor del modelo | le serveur du modèle | il server del modello | o servidor do modelo | 模型服务器
your own model | dein eigenes Modell | tu propio modelo | ton propre modèle | il tuo modello | seu próprio modelo | 你自己的模型
your custom model | dein eigenes Modell | tu propio modelo | ton propre modèle | il tuo modello | seu próprio modelo | 你自己的模型
the model server at <1> has too much to do and asks for a pause of <2> | der Modell-Server <1> hat gerade zu viel zu tun | el servidor del modelo <1> tiene demasiado trabajo | le serveur du modèle <1> est surchargé | il server del modello <1> ha troppo da fare | o servidor do modelo <1> está sobrecarregado | 模型服务器 <1> 太忙
the model server at <1> has too much to do | der Modell-Server <1> hat gerade zu viel zu tun | el servidor del modelo <1> tiene demasiado trabajo | le serveur du modèle <1> est surchargé | il server del modello <1> ha troppo da fare | o servidor do modelo <1> está sobrecarregado | 模型服务器 <1> 太忙
your credit with the model server at <1> is used up | dein Guthaben beim Modell-Server <1> ist aufgebraucht | tu saldo en el servidor del modelo <1> se ha agotado | ton crédit auprès du serveur du modèle <1> est épuisé | il tuo credito presso il server del modello <1> è esaurito | seu crédito no servidor do modelo <1> acabou | 你在模型服务器 <1> 的余额已用完
the model server at <1> doesn't accept the key | der Modell-Server <1> nimmt den Schlüssel nicht an | el servidor del modelo <1> no acepta la clave | le serveur du modèle <1> refuse la clé | il server del modello <1> non accetta la chiave | o servidor do modelo <1> não aceita a chave | 模型服务器 <1> 不接受该密钥
the model server at <1> doesn't have this model | der Modell-Server <1> hat dieses Modell nicht | el servidor del modelo <1> no tiene ese modelo | le serveur du modèle <1> n'a pas ce modèle | il server del modello <1> non ha questo modello | o servidor do modelo <1> não tem esse modelo | 模型服务器 <1> 没有这个模型
the model server at <1> refused the question (error <2>) | der Modell-Server <1> hat die Frage abgelehnt, Fehler <2> | el servidor del modelo <1> ha rechazado la pregunta, error <2> | le serveur du modèle <1> a refusé la question, erreur <2> | il server del modello <1> ha rifiutato la domanda, errore <2> | o servidor do modelo <1> recusou a pergunta, erro <2> | 模型服务器 <1> 拒绝了问题，错误 <2>
the model server at <1> failed (error <2>) | der Modell-Server <1> meldet den Fehler <2> | el servidor del modelo <1> da el error <2> | le serveur du modèle <1> signale l'erreur <2> | il server del modello <1> segnala l’errore <2> | o servidor do modelo <1> deu o erro <2> | 模型服务器 <1> 报告错误 <2>
the model server at <1> gave no complete answer | vom Modell-Server <1> kam keine vollständige Antwort | el servidor del modelo <1> no ha dado una respuesta completa | le serveur du modèle <1> n'a pas donné de réponse complète | il server del modello <1> non ha dato una risposta completa | o servidor do modelo <1> não deu uma resposta completa | 模型服务器 <1> 没有给出完整的回答
nothing answers at <1> | unter <1> antwortet niemand | en <1> no responde nadie | personne ne répond à <1> | a <1> non risponde nessuno | ninguém responde em <1> | <1> 没有响应
<why> has no budget left | kein Guthaben mehr: <why> | sin saldo: <why> | crédit épuisé : <why> | credito esaurito: <why> | sem crédito: <why> | <why> 余额已用完
<why> takes no more questions for the moment | <why> nimmt gerade keine weiteren Fragen an | <why> no acepta más preguntas por ahora | <why> n'accepte plus de questions pour l'instant | <why> per ora non accetta altre domande | <why> não aceita mais perguntas por enquanto | <why> 暂时不再接受提问
<why> refused the key | <why> hat den Schlüssel abgelehnt | <why> ha rechazado la clave | <why> a refusé la clé | <why> ha rifiutato la chiave | <why> recusou a chave | <why> 拒绝了密钥
<why> doesn't know the model | <why> kennt das Modell nicht | <why> no conoce el modelo | <why> ne connaît pas le modèle | <why> non conosce il modello | <why> não conhece o modelo | <why> 不认识该模型
<why> refused the question | <why> hat die Frage abgelehnt | <why> ha rechazado la pregunta | <why> a refusé la question | <why> ha rifiutato la domanda | <why> recusou a pergunta | <why> 拒绝了问题
<why> gave no usable answer | <why> hat nichts Brauchbares geantwortet | <why> no ha dado una respuesta útil | <why> n'a pas donné de réponse utilisable | <why> non ha dato una risposta utile | <why> não deu uma resposta útil | <why> 没有给出可用的回答
<why> broke off | <why> hat mittendrin aufgehört | <why> se ha interrumpido | <why> s'est interrompu | <why> si è interrotto | <why> parou no meio | <why> 中途断开
<why> ran into an error | <why> meldet einen Fehler | <why> ha dado un error | <why> signale une erreur | <why> segnala un errore | <why> deu erro | <why> 出错
<why> didn't answer | <why> hat nicht geantwortet | <why> no ha respondido | <why> n'a pas répondu | <why> non ha risposto | <why> não respondeu | <why> 没有回答
`)
