host2 () 
{ 
    host | grep -v 'png |' | sed "s#$R/##; s#UNKNOWN##"
}
