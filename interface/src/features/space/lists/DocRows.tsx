import { LongGroup } from '@/ui/kit/LongGroup'
import type { SpaceDocMeta } from '../docs/store'
import { DocRow } from './DocRow'

/** Documents by the hundred. */
export const DocRows = ({ owner, docs }: { owner: string; docs: readonly SpaceDocMeta[] }) => (
  <LongGroup rows={docs}>{doc => <DocRow doc={doc} owner={owner} />}</LongGroup>
)
