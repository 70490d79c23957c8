/*
 * Adds `Intake` to the chat as its `Over` part.
 */
import { chatPart } from '@/ui/chat/parts'
import { Intake } from './intake/Intake'

export const part = chatPart({ Over: Intake })
