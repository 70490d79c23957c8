/*
 * Builds the shipped sticker packs once, when the module loads, and answers lookups in them.
 * `PACKS` gives the order, titles and covers, `namedStickers` tells which stickers belong to which
 * pack, and the bundler supplies the address of each picture. These are joined into
 * `STICKER_PACKS`, from which the index behind `findSticker` and `stickersForEmoji` is made. A
 * sticker's id doubles as the path of its picture, so renaming a file means changing its id too.
 */
import { namedStickers } from './names'

/** A picture shipped with the interface. */
export type AssetRecord = { uri: string; width: number; height: number }
/**
 * `id` has the form `folder/name`, without the ending, as the picture's path is built from it.
 */
export type BuiltinSticker = { id: string; emoji: string; source: AssetRecord }
export type BuiltinPack = {
  id: string
  title: Record<'ru' | 'en' | 'kk', string>
  cover: AssetRecord
  stickers: BuiltinSticker[]
}

/**
 * The order here is the order of the tabs. A key must equal the `pack` that the stickers name, or
 * the pack comes out empty. The folder may differ from the key: `axolotl` takes its cover from
 * `axolotl-emotions`.
 */
const PACKS = {
  'tumbel-live': {
    cover: 'tumbel-live/like',
    title: { ru: 'Живой Тумбел', en: 'Tumbel Live', kk: 'Тірі Тумбел' },
  },
  'velmi-santa': {
    cover: 'velmi-santa/hi',
    title: { ru: 'Новогодний Велми', en: 'Christmas Velmi', kk: 'Жаңажылдық Велми' },
  },
  'velmi-cloud': {
    cover: 'velmi-cloud/like',
    title: { ru: 'Котёнок Тумбел', en: 'Tumbel the Kitten', kk: 'Тумбел мысық' },
  },
  axolotl: {
    cover: 'axolotl-emotions/happy',
    title: { ru: 'Аксолотль Велми', en: 'Velmi the Axolotl', kk: 'Велми аксолотль' },
  },
  'velmi-dracula': {
    cover: 'velmi-dracula/laugh',
    title: { ru: 'Велми Дракула', en: 'Dracula Velmi', kk: 'Велми Дракула' },
  },
  sinful: {
    cover: 'sinful/eshyo-pyat-minut',
    title: { ru: 'Грешно однако', en: 'Sinful, though', kk: 'Күнә ғой' },
  },
  coffee: { cover: 'coffee/derzhi-teplo', title: { ru: 'Кофа', en: 'Coffee', kk: 'Кофе' } },
  zodiac: { cover: 'zodiac/aquarius', title: { ru: 'Знаки зодиака', en: 'Zodiac', kk: 'Зодиак белгілері' } },
  'zodiac-cn': {
    cover: 'zodiac-cn/dog',
    title: { ru: 'Знаки зодиака по-китайски', en: 'Chinese zodiac', kk: 'Қытай зодиагы' },
  },
  halloween: { cover: 'halloween/pumpkin', title: { ru: 'Хэллоуин', en: 'Halloween', kk: 'Хэллоуин' } },
  'halloween-planets': {
    cover: 'halloween-planets/pumpkin-planet',
    title: { ru: 'Планеты на Хэллоуин', en: 'Halloween Planets', kk: 'Хэллоуин планеталары' },
  },
  'new-year-planets': {
    cover: 'new-year-planets/santa-saturn',
    title: { ru: 'Новогодние планеты', en: 'New Year Planets', kk: 'Жаңа жылдық планеталар' },
  },
  'meme-cats': {
    cover: 'meme-cats/polite',
    title: { ru: 'Мемные коты', en: 'Meme Cats', kk: 'Мем мысықтар' },
  },
  business: { cover: 'business/thumbs-up', title: { ru: 'Бизнес', en: 'Business', kk: 'Бизнес' } },
  beach: { cover: 'beach/beach-dance', title: { ru: 'Пляж', en: 'Beach Day', kk: 'Жағажай' } },
  dance: { cover: 'dance/disco', title: { ru: 'Танцы', en: 'Dance Party', kk: 'Би кеші' } },
  dragons: {
    cover: 'dragons/hello',
    title: { ru: 'Дракончики', en: 'Little Dragons', kk: 'Кішкентай айдаһарлар' },
  },
  'space-delivery': {
    cover: 'space-delivery/hello',
    title: { ru: 'Космическая доставка', en: 'Space Delivery', kk: 'Ғарыш жеткізілімі' },
  },
}

/**
 * Has to match the start of the pattern below, which must be written out as a literal because Vite
 * reads it at build time.
 */
const FOLDER = '../../../assets/stickers/'
/**
 * `eager` makes the addresses available at once, without a promise; the pictures themselves aren't
 * loaded by this.
 */
const addresses = import.meta.glob<string>('../../../assets/stickers/*/*.webp', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

/**
 * The size isn't measured: each picture is taken to be 512 by 512.
 */
const pictureOf = (id: string): AssetRecord => ({
  uri: addresses[`${FOLDER}${id}.webp`]!,
  width: 512,
  height: 512,
})

const named = [...namedStickers().values()]

/** In the order of the pickers' tabs. */
export const STICKER_PACKS: BuiltinPack[] = Object.entries(PACKS).map(([id, { title, cover }]) => ({
  id,
  title,
  cover: pictureOf(cover),
  stickers: named
    .filter(({ pack }) => pack === id)
    .map(sticker => ({ id: sticker.id, emoji: sticker.emoji, source: pictureOf(sticker.id) })),
}))

/**
 * Made from the packs, so a named sticker whose pack isn't listed above can't be found here,
 * though `packOfSticker` asks the names directly.
 */
const byId = new Map(STICKER_PACKS.flatMap(({ stickers }) => stickers.map(sticker => [sticker.id, sticker])))

export const findSticker = (id: string): BuiltinSticker | undefined => byId.get(id)

/** The id of the pack that holds it. */
export const packOfSticker = (id: string): string | undefined => namedStickers().get(id)?.pack

/**
 * The text has to be exactly one sticker's emoji, apart from spaces around it; with more text
 * beside it nothing matches. Results follow the order of the packs, and blank text gives none.
 */
export function stickersForEmoji(text: string): BuiltinSticker[] {
  const emoji = text.trim()
  return emoji ? [...byId.values()].filter(sticker => sticker.emoji === emoji) : []
}
