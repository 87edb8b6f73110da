# The systems on which a new user's first steps are tried.
add_test(debian12 ../../script/fresh-debian 12 .ci/new-user)
add_test(debian13 ../../script/fresh-debian 13 .ci/new-user)
