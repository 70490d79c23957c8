/*
 * Holds the word list for recovery phrases, draws new phrases from it and brings typed ones into
 * one form for comparison. The list is trimmed before it is split, because its text begins and
 * ends with a line break and would otherwise yield empty words. `plainPhrase` gives what
 * `newPhrase` gives, lower case with single blanks: " Acorn\n ACTOR " becomes "acorn actor", and
 * null or undefined becomes an empty string.
 */
import { randomInt } from 'node:crypto'

// 256 words that are short, told apart by ear and hard to misspell: twelve of them hold 96 bits.
export const words = `
acorn actor album amber anchor angle ankle apple apron arch arrow atlas attic autumn baker bamboo banjo barrel basket
beach beaver bench berry bike birch biscuit blanket blossom boat bottle branch brass bread breeze brick bridge broom
brother brush bucket butter button cabin cactus camel candle canoe carpet carrot castle cedar chalk cheese cherry chess
circle circus clay cliff clock cloud clover coast cobweb comet compass copper coral cotton cradle crane crater cricket
crown crystal curtain daisy dancer desert diamond dinner dolphin donkey dragon drum eagle earth echo elbow ember engine
evening falcon farmer feather fence fiddle finger flame flute forest fossil fountain fox garden garlic giant ginger
glacier glove goose grape gravel guitar hammer harbor harvest hazel hedge helmet hero hill honey horizon island ivory
jacket jasmine jelly jungle kettle kitchen kitten ladder lagoon lantern lemon lesson letter lily lion lizard magnet
maple marble market meadow melon mirror mitten monkey morning mountain museum mushroom napkin needle nest noodle north
novel oasis ocean olive onion orange orbit orchard otter oven owl paddle palace panda paper parrot peach pebble pencil
pepper piano pillow pilot planet plum pocket poem pony poppy potato prairie pumpkin puzzle rabbit raccoon radio raft
rainbow raven ribbon river robin rocket roof ruby saddle sailor salmon school scissors shadow shell shore silver sister
sketch sparrow spider spoon spring squirrel stable storm summer sunset swan table teacher temple thunder ticket tiger
timber tower tractor trumpet tulip tunnel turtle umbrella valley velvet village violin volcano wagon walnut water
walrus weaver whale wheat window winter wizard zebra
`
  .trim()
  .split(/\s+/)

/**
 * Each word is drawn on its own from the cryptographic source, so one may occur twice; dropping
 * repeats would lower the number of possible phrases. The order of the words is part of the
 * phrase.
 */
export const newPhrase = () => Array.from({ length: 12 }, () => words[randomInt(words.length)]).join(' ')

/** Case and extra blanks don't matter. */
export const plainPhrase = (phrase: unknown) =>
  String(phrase ?? '')
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .join(' ')
