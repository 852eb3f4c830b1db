; Links work before the first start. The program registers the same again at every start.
!macro customInstall
  WriteRegStr HKCU "Software\Classes\palvorin" "" "URL:palvorin"
  WriteRegStr HKCU "Software\Classes\palvorin" "URL Protocol" ""
  WriteRegStr HKCU "Software\Classes\palvorin\shell\open\command" "" '"$INSTDIR\${APP_EXECUTABLE_FILENAME}" "%1"'
!macroend

; An update runs the old uninstaller too, and must keep the person's choice to start with Windows.
!macro customUnInstall
  ${ifNot} ${isUpdated}
    DeleteRegKey HKCU "Software\Classes\palvorin"
    DeleteRegValue HKCU "Software\Microsoft\Windows\CurrentVersion\Run" "${APP_ID}"
  ${endIf}
!macroend
