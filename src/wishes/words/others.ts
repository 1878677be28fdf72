/** A yes and a no in languages of which nothing else is known here. */
export const others = {
  yes: `ok, tak, jasne, pewnie, dobrze, zrób to, да, давай, так, конечно, ок, はい, お願いします, ええ, 作って, 始めて, 네, 예, 좋아, 좋아요, 시작해, 만들어, 만들어줘, نعم,
    أجل, حسنا, हाँ, हां, ठीक है, ja, graag, prima, evet, tamam`,
  no: `nie, jeszcze nie, lepiej nie, anuluj, нет, не надо, ні, отмена, いいえ, やめて, 結構です, 아니, 아니요, 아뇨, 취소, لا, नहीं, nee, liever niet, hayır`,
  quit: `やめて, 止めて, 중지, 그만, стоп`,
  retry: `もう一度, 다시`,
  repair: `verander, vervang, zmień, zamień, popraw, değiştir, düzelt, измени, замени, исправь, переименуй`,
  take: `verwijder, usuń, sil, удали`,
  part: `kolom, rij, cel, blad, tabel, alinea, titel, kolumnę, wiersz, komórkę, tabelę, akapit, tytuł, sütunu, satırı, hücreyi, tabloyu, başlığı, столбец, колонку, строку, ячейку, таблицу, абзац, заголовок`,
}
