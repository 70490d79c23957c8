/*
 * Wraps `FileViewBody` in a component without props for the `file-view` route.
 */
import { FileViewBody } from '@/features/files/entry'

const FileViewRoute = () => <FileViewBody />
export default FileViewRoute
