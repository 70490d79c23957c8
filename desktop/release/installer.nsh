; The packer declares the links' scheme on macOS alone.
!macro customInstall
  WriteRegStr SHELL_CONTEXT "Software\Classes\velmo" "" "URL:Velmo"
  WriteRegStr SHELL_CONTEXT "Software\Classes\velmo" "URL Protocol" ""
  WriteRegStr SHELL_CONTEXT "Software\Classes\velmo\shell\open\command" "" '"$appExe" "%1"'
!macroend

!macro customUnInstall
  ${ifNot} ${isUpdated}
    DeleteRegKey SHELL_CONTEXT "Software\Classes\velmo"
  ${endIf}
!macroend
