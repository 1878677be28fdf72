// Each adds its share to the rows of messages by being there.
import '#chats/browser-cards'
import '#chats/key-cards'
import '#chats/media-controls'
import '#chats/message-actions'
import '#chats/message-cards'
import '#chats/message-media'
import '#chats/terminal-card'
import '#render/widgets'
