/** Put in a bridge's scope by the desktop shell. The page's own scripts never see it. */
declare const shell: import('../shared/channels/api').BridgeShell
