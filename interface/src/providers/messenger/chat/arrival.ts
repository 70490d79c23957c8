import { playReceived } from '@/lib/sounds'
import { mutedInList } from '../chat-list/shown-list'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'
