// Parts heard or typed text into the words that the readers know.

import type { Word } from './readers.ts'

/** Words that carry no meaning, wherever they stand. */
const FILLERS =
  /^(ну|вот|так|значит|это|у|нас|меня|здесь|тут|там|еще|также|тоже|будет|будут|надо|нужн[аоы]?|нужен|став(им|ь|ить)|постав(им|ить|ь)|дела(ем|ть)|сдела(ем|ть|й)|пожалуйста|запиши|записывай|пишем?|обвод|обвести|обойти|замер|размер(ы|ом|ами)?|габариты?|помещени[еяю]|комнат[аыуе]|потом|затем|далее|дальше|всего|итого|ровно|погонн(ый|ых|ого)|точечн(ый|ых|ого)|штук[аиу]?|шт|имеет(ся)?)$/

const JOINING = /^(и|а|плюс)$/

const SQUARE = 'квадратов'

export function splitWords(text: string): Word[] {
  const words: Word[] = []
  const plain = text
    .replace(/(?<!\p{L})(шт|руб|р|см|мм|м)\.(?=\s*[а-яё,])/gu, '$1 ')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/м²|м\^2|м2(?!\d)|кв\.?\s?м(етр\p{L}*)?\.?(?!\p{L})/gu, ` ${SQUARE} `)
    // Recognition takes "три сорок" for the time of day.
    .replace(/(\d):(\d\d)(?!\d)/g, '$1 $2')
    .replace(/(?<=\p{L})[-/](?=[\p{L}\d])/gu, ' ')
    // "2 05" has its nought said aloud.
    .replace(/(?<![\d.,])0(?=\d)/g, '0 ')
    .replace(/(\d)\s*[×*x](?=\s*\d)/g, '$1 х ')
  for (const [found] of plain.matchAll(/\d+(?:[.,]\d+)?|\p{L}+|\S/gu)) {
    const last = words.at(-1)
    if (/^[.!?;]$/.test(found)) {
      if (last) last.pause = '.'
    } else if (/^[,:—–()"«»]$/.test(found)) {
      if (last) last.pause ||= ','
    } else words.push({ text: found.replace(',', '.'), raw: found, pause: '' })
  }
  return words.reduce<Word[]>(keepMeaning, [])
}

/** A filler stays in what is quoted; the readers do not see it. */
function keepMeaning(kept: Word[], word: Word): Word[] {
  const last = kept.at(-1)
  if (!FILLERS.test(word.text) || !last) return FILLERS.test(word.text) ? kept : [...kept, word]
  const pause = last.pause === '.' ? '.' : word.pause || last.pause
  return [...kept.slice(0, -1), { ...last, raw: `${last.raw} ${word.raw}`, pause }]
}

export const quote = (words: readonly Word[]) =>
  words.map(({ raw, pause }, index) => raw + (index < words.length - 1 ? pause : '')).join(' ')

export const isJoining = ({ text }: Word) => JOINING.test(text)

/** "Две штуки". */
export const countsPieces = (said: Word | undefined) => / шт/.test(said?.raw ?? '')

export const isNumber = ({ text }: Word) => /^\d/.test(text) || NUMERALS.test(text)

/** Any spoken number, also those that no reader understands. */
const NUMERALS =
  /^(нол|нул|од(ин|н[аоуи]|ного|ной)$|одиннадцат|дв[аеу]|тр(и|ех|ем|еть)|четыр|четверт|пят|шест|сем(ь|и|ью)?($|над|ьд|ьс|ис)|вос(е)?м|девя|десят|сорок|сто$|ста$|сот|тысяч|полтор|пол(метра)?$|половин)/
