import { Backdrop } from '@/ui/backdrop/Backdrop'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import { Spinner } from '@/ui/kit/Spinner'
import css from './Opening.module.css'

/** While nobody knows yet who is signed in. */
export const Opening = () => (
  <main className={css.opening}>
    <Backdrop />
    <VelmoMark size={72} />
    <Spinner />
  </main>
)
