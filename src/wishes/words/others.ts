/** A yes and a no in languages of which nothing else is known here. */
export const others = {
  yes: `sì, si, certo, va bene, procedi, fallo, inizia, perfetto, ok, sim, claro, pode, pode fazer, pode começar, faça isso, vamos,
    tak, jasne, pewnie, dobrze, zrób to, да, давай, так, конечно, ок, はい, お願いします, ええ, 作って, 始めて, 네, 예, 좋아, 좋아요, 시작해, 만들어, 만들어줘, نعم,
    أجل, حسنا, हाँ, हां, ठीक है, ja, graag, prima, evet, tamam`,
  no: `no, non ancora, meglio di no, lascia stare, annulla, não, ainda não, melhor não, deixa, cancela, nie, jeszcze nie, lepiej nie,
    anuluj, нет, не надо, ні, отмена, いいえ, やめて, 結構です, 아니, 아니요, 아뇨, 취소, لا, नहीं, nee, liever niet, hayır`,
}
