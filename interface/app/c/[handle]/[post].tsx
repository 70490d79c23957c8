/*
 * Serves links with a post too, since `ChannelLink` reads `post` itself.
 */
import ChannelLink from '../[handle]'

export default ChannelLink
