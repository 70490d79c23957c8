import type { ChatPart } from '@/ui/chat/parts'
import { Intake } from './intake/Intake'

export const part: ChatPart = { Over: Intake }
