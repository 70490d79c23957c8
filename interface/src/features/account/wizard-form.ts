import { router, stack, useParams } from '@/router/router'
import { topOf } from '@/router/stack'

// The form is a step of the browser's history, so that Back leads out of it and not out of Velmo. What is typed in it
// stays in the view.

export const useFormOpen = () => useParams().form !== undefined

const isOpen = () => topOf(stack.get()).params.form !== undefined

export function openForm() {
  if (!isOpen()) router.setParams({ form: '1' }, 'push')
}

export function leaveForm() {
  if (isOpen()) router.setParams({ form: undefined }, 'back')
}
